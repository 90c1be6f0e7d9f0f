/** Words that banks add to a payer's name. */
const PAYER_BANK_WORDS =
  /\b(?:OSKO|PAYID|NPP|BPAY|EFTPOS|DIRECT|CREDIT|DEBIT|DEP|DEPOSIT|TRANSFER|TFR|PAYMENT|PYMT|PAY|REF|REFERENCE|RECEIVED|FROM|TO|INTERNET|ONLINE|BANKING|FAST|COMMBANK|NETBANK|ANZ|NAB|WESTPAC|ZELLE|ACH|WIRE|FPS|BACS)\b/g;

type Text = string | null | undefined;

/** Most banks write "JOSE NUNEZ" for José Núñez. */
export const withoutAccents = (text: Text): string =>
  (text ?? '').normalize('NFD').replace(/[\u0300-\u036f]/g, '');

/** Banks write "O CONNOR" or "OCONNOR" for O'Connor. */
export const spellingsOf = (name: string): string[] => [...new Set([name, name.replace(/['’]/g, '')])];

/**
 * What a bank line or a name comes to without digits and the banks' own words: capitals with single blanks between them.
 * Payers are remembered in this form, so a change of it forgets them.
 */
export const normalizePayer = (text: Text): string =>
  withoutAccents(text)
    .toUpperCase()
    .replace(/\d/g, ' ')
    .replace(PAYER_BANK_WORDS, ' ')
    .replace(/[^A-Z&]+/g, ' ')
    .trim();
