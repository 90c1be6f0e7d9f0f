import { RestError } from './errors.ts';

export interface Body {
  /** The unparsed body. Parsing it could change numbers and the order of keys in JSON columns. */
  text: string;
  rows: Record<string, unknown>[];
  isList: boolean;
}

/** Clients escape only half characters like this, such as an emoji that was cut in two. */
const HALF_CHARACTER = /(?<!\\)(\\\\)*\\ud[89a-f]/i;

/** With `isRaw`, the request names its columns. Then the hosted service leaves the JSON to PostgreSQL. */
export function parseBody(text: string, isRaw = false): Body {
  let value: unknown;
  try {
    if (!isRaw && HALF_CHARACTER.test(text)) throw new SyntaxError('Half a character');
    value = JSON.parse(text);
  } catch {
    throw invalidBody('Empty or invalid json');
  }
  const isList = Array.isArray(value);
  const rows = (isList ? value : [value]) as Record<string, unknown>[];
  if (rows.some((row) => typeof row !== 'object' || row === null || Array.isArray(row))) {
    throw invalidBody('The body must be a JSON object or an array of objects');
  }
  return { text, rows, isList };
}

export const invalidBody = (message: string) => new RestError(400, 'PGRST102', message);
