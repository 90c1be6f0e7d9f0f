/** A refusal in the hosted service's own words: the app tells cases apart by code and message. */
export class AuthError extends Error {
  readonly status: number;
  readonly code: string;
  readonly details: object;

  constructor(status: number, code: string, message: string, details: object = {}) {
    super(message);
    this.status = status;
    this.code = code;
    this.details = details;
  }
}

/** With the names that older clients read, too. */
export function errorResponse({ status, code, message, details }: AuthError): Response {
  return Response.json(
    { code, message, error_code: code, msg: message, ...details },
    { status, headers: { 'x-supabase-api-version': '2024-01-01' } },
  );
}
