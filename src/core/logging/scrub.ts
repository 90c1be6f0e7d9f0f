// What the backend may get about a failure: a few fields, and texts without addresses, phone numbers and secrets.

const FIELDS = (
  'status ms error code message context method target region request_id trace_id install_id session_id ' +
  'event_id user_id business_id job_id invoice_id event_name event_type platform app_version release ' +
  'route source occurred_at outcome classification attempts'
).split(' ');

const ID_FIELDS = new Set(
  'request_id trace_id install_id session_id event_id user_id business_id job_id invoice_id'.split(' '),
);

/** Our ids, and those of the card processor. */
const ID =
  /^(?:[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|[\da-f]{32,64}|(?:evt|pi|in|acct|seti|req)_[a-z\d]{4,120})$/i;

const STREET =
  /\b\d{1,6}\s+[a-z][a-z .'-]{0,70}\s(?:Street|St|Road|Rd|Avenue|Ave|Drive|Dr|Lane|Ln|Place|Pl|Court|Ct|Boulevard|Blvd)\b/gi;

/** The order matters: later patterns don't see what earlier ones have replaced. */
const REPLACEMENTS: [RegExp, string | ((match: string) => string)][] = [
  [/(?:%[\da-f]{2})+/gi, decoded],
  [/https?:\/\/[^\s<>"']*/gi, '[URL]'],
  [/\bBearer\s+[^\s,;]+/gi, '[TOKEN]'],
  [/\b(?:Bearer\s+)?eyJ[\w-]+\.[\w-]+\.[\w-]+/gi, '[TOKEN]'],
  // Keys of the card processor, and of the chat in which we are told of failures.
  [/\b(?:(?:sk|rk|pk)_(?:live|test)_[A-Za-z\d]+|xox[baprs]-[A-Za-z\d-]+)/g, '[KEY]'],
  [/\b[a-z\d._%+-]+@[a-z\d.-]+\.[a-z]{2,}\b/gi, '[EMAIL]'],
  [STREET, '[ADDRESS]'],
  [/\b(?:\d[ -]?){12,19}\b/g, '[NUMBER]'],
  [/\+?\(?\d[\d ()-]{6,24}\d\b/g, phone],
  [/(?:password|secret|token|authorization|cookie|apikey)(?:\s*[=:]\s*|\s+)[^\s,;]+/gi, '[SECRET]'],
  [/'[^']*'|"[^"]*"/g, '[VALUE]'],
  [/[\r\n\t]+/g, ' '],
];

function decoded(escapes: string): string {
  try {
    return decodeURIComponent(escapes);
  } catch {
    return '[ENCODED]';
  }
}

function phone(match: string): string {
  const digits = match.replace(/\D/g, '').length;
  return digits >= 8 && digits <= 15 ? '[PHONE]' : match;
}

/** A whole page can come as a failure's message, and some patterns take long on such texts. */
const LONGEST_SEARCHED = 10_000;

export function safeFailureText(text: unknown, max = 400): string {
  if (typeof text !== 'string') return '';
  const safe = REPLACEMENTS.reduce(
    (rest, [pattern, replacement]) => rest.replace(pattern, replacement as string),
    text.slice(0, LONGEST_SEARCHED),
  );
  return safe.slice(0, max);
}

export function safeFailurePayload(payload: unknown): Record<string, unknown> {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) return {};
  const safe: Record<string, unknown> = {};
  for (const field of FIELDS) {
    const value: unknown = (payload as Record<string, unknown>)[field];
    if (Number.isFinite(value)) safe[field] = value;
    if (typeof value !== 'string') continue;
    const isId = ID_FIELDS.has(field) && ID.test(value);
    const longest = field === 'message' || field === 'error' ? 400 : 160;
    safe[field] = isId ? value : safeFailureText(value, longest);
  }
  return safe;
}

/** Failures are sent at once, are the last to be dropped, and contain only what this file lets through. */
export const isFailureEvent = (type: string, name: string): boolean =>
  type === 'error' || type === 'api_fail' || /fail|error|unhandled/i.test(name);
