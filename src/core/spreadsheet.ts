/** A spreadsheet would run a text that begins like a formula, also after a blank: it gets an apostrophe. */
export const withoutFormula = (text: string): string =>
  /^\s*[=+\-@]|^[\t\r]/.test(text) ? `'${text}` : text;
