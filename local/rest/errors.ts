import pg from 'pg';

export class RestError extends Error {
  readonly status: number;
  readonly code: string;
  readonly details: unknown;
  readonly hint: string | null;

  constructor(status: number, code: string, message: string, details: unknown = null, hint?: string) {
    super(message);
    this.status = status;
    this.code = code;
    this.details = details;
    this.hint = hint ?? null;
  }
}

/** A name that the catalog lacks. The catalog may be older than the name, so it is read anew once. */
export class UnknownName extends RestError {}

/** First match wins: a whole SQLSTATE, else its class. */
const STATUS_BY_SQLSTATE: readonly (readonly [start: string, status: number])[] = [
  ['23503', 409],
  ['23505', 409],
  ['25006', 405],
  ['42P01', 404],
  ['42883', 404],
  ['42P17', 500],
  ['53400', 500],
  ['57P01', 503],
  ['P0001', 400],
  ...['08', '53'].map((kind) => [kind, 503] as const),
  ...['0L', '0P', '28'].map((kind) => [kind, 403] as const),
  ...['09', '25', '2D', '38', '39', '3B', '40', '54', '55', '57', '58', 'F0', 'HV', 'P0', 'XX'].map(
    (kind) => [kind, 500] as const,
  ),
];

function statusOf({ code = '', message }: pg.DatabaseError, isSignedIn: boolean): number {
  // SQL functions name a status of their own with SQLSTATE "PT" and three digits.
  const chosen = Number(/^PT([45]\d\d)$/.exec(code)?.[1]);
  if (chosen) return chosen;
  if (code === '42501') return isSignedIn ? 403 : 401;
  if (code === '21000') return message.endsWith('requires a WHERE clause') ? 400 : 500;
  return STATUS_BY_SQLSTATE.find(([start]) => code.startsWith(start))?.[1] ?? 400;
}

/** The refusal that the client gets. Throws errors that count as faults. */
export function refusalOf(error: unknown, isSignedIn: boolean): RestError {
  if (error instanceof RestError) return error;
  if (!(error instanceof pg.DatabaseError)) throw error;
  const { code = '', message, detail, hint } = error;
  // After 40001, the hosted service repeats the request by itself. If a function always raises this code, the client
  // never gets an answer. So here 40001 counts as a fault, not as a refusal that the client gets.
  if (code === '40001') throw error;
  return new RestError(statusOf(error, isSignedIn), code, message, detail, hint);
}
