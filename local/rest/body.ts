import { RestError } from './errors.ts';

export interface Body {
  /** The unparsed body. Parsing it could change numbers and the order of keys in JSON columns. */
  text: string;
  rows: Record<string, unknown>[];
  isList: boolean;
}

export function parseBody(text: string): Body {
  let value: unknown;
  try {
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
