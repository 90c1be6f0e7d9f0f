// Invoice numbers in the text of a bank line.

type InvoiceNumber = number | null | undefined;

const END = '(?![\\d./-])';
const GAP = '[-\\s#.:]*';
const PREFIX = `(?:\\binv(?:oice)?${GAP}(?:(?:number|num|no)\\.?${GAP})?|#)`;
const ANY_REFERENCE = new RegExp(`${PREFIX}\\d+${END}`, 'i');

/** Statements can hold whole letters, in which later numbers mean other things. */
const headOf = (description: string) => description.slice(0, 400);

const isGiven = (number: InvoiceNumber): number is number => Number.isSafeInteger(number);

/** "INV" or "INVOICE" stands right before the number. */
export const strongReference = (description: string, number: InvoiceNumber): boolean =>
  isGiven(number) && new RegExp(`\\binv(?:oice)?${GAP}0*${number}${END}`, 'i').test(description);

export const hasInvoiceReference = (description: string): boolean => ANY_REFERENCE.test(headOf(description));

/** Also takes "Invoice no. 1042" and "#1042". */
export const statementReference = (description: string, number: InvoiceNumber): boolean =>
  isGiven(number) && new RegExp(`${PREFIX}0*${number}${END}`, 'i').test(headOf(description));

/** The number stands alone, and is no part of an amount, a date or an address. */
export const bareReference = (description: string, number: InvoiceNumber): boolean =>
  isGiven(number) &&
  number >= 100 &&
  new RegExp(`(?:^|[^\\w#$./:,-])0*${number}(?![\\w/:%-]|[.,]\\d)`).test(description);
