/** Words that banks add to a payer's name. */
const PAYER_BANK_WORDS =
  /\b(?:OSKO|PAYID|NPP|BPAY|EFTPOS|DIRECT|CREDIT|DEBIT|DEP|DEPOSIT|TRANSFER|TFR|PAYMENT|PYMT|PAY|REF|REFERENCE|RECEIVED|FROM|TO|INTERNET|ONLINE|BANKING|FAST|COMMBANK|NETBANK|ANZ|NAB|WESTPAC|ZELLE|ACH|WIRE|FPS|BACS)\b/g;

/**
 * Banks end these transfers with a new code each time, such as "Conf# x7a1k2m3n". Codes in other lines may be the
 * payer's own.
 */
const CODED_TRANSFER = /\b(?:ZELLE|INTERAC|E[- ]?TRANSFER|AUTODEPOSIT)\b.*/s;
/** "STUDIO54" is a name, not a code. */
const PAYMENT_CODE = /\b(?![A-Z]{3,}\d{1,4}\b|\d{1,4}[A-Z]{3,}\b)[A-Z]*\d[A-Z\d]*\b/g;

type Text = string | null | undefined;

/** Most banks write "JOSE NUNEZ" for José Núñez. */
export const withoutAccents = (text: Text): string =>
  (text ?? '').normalize('NFD').replace(/[\u0300-\u036f]/g, '');

/** Banks write "O CONNOR" or "OCONNOR" for O'Connor. */
export const spellingsOf = (name: string): string[] => [...new Set([name, name.replace(/['’]/g, '')])];

/**
 * Reduces a bank line or a name to its words in capitals, without digits and the banks' own words and codes. Payers are
 * stored in this form: if you change it, they are forgotten.
 */
export const normalizePayer = (text: Text): string =>
  withoutAccents(text)
    .toUpperCase()
    .replace(CODED_TRANSFER, (line) => line.replace(PAYMENT_CODE, ' '))
    .replace(/\d/g, ' ')
    .replace(PAYER_BANK_WORDS, ' ')
    .replace(/[^A-Z&]+/g, ' ')
    .trim();
