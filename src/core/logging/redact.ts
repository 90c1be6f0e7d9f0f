const SECRET = /password|token|secret|authorization|cookie|apikey|api_key/i;
const PERSONAL = /email|phone|mobile|address/i;
const DEEPEST = 5;

/**
 * A copy for the diagnostics. Masks fields whose names suggest a secret, e-mail, phone or address. Doesn't look for
 * these inside strings.
 */
export const redactObject = <T>(value: T): T => redact(value, 0) as T;

function redact(value: unknown, depth: number): unknown {
  if (depth > DEEPEST) return '[Max Depth]';
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((item) => redact(item, depth + 1));
  const fields = Object.entries(value).map(([key, field]) => {
    if (SECRET.test(key)) return [key, '[REDACTED]'];
    return [key, PERSONAL.test(key) ? '[PII]' : redact(field, depth + 1)];
  });
  return Object.fromEntries(fields);
}
