/** Words that banks add to a payer's name. */
const PAYER_BANK_WORDS =
  /\b(?:OSKO|PAYID|NPP|BPAY|EFTPOS|DIRECT|CREDIT|DEBIT|DEP|DEPOSIT|TRANSFER|TFR|PAYMENT|PYMT|PAY|REF|REFERENCE|RECEIVED|FROM|TO|INTERNET|ONLINE|BANKING|FAST|COMMBANK|NETBANK|ANZ|NAB|WESTPAC|ZELLE|ACH|WIRE|FPS|BACS)\b/g;

/**
 * What a bank line or a name comes to without digits and the banks' own words: capitals with single blanks between them.
 * Payers are remembered in this form, so a change of it forgets them.
 */
export const normalizePayer = (text: string | null | undefined): string =>
  (text ?? '')
    .toUpperCase()
    .replace(/\d/g, ' ')
    .replace(PAYER_BANK_WORDS, ' ')
    .replace(/[^A-Z&]+/g, ' ')
    .trim();
