import type { Payable } from './types.ts';

export const faceOf = ({ cents, faceCents }: Payable): number => faceCents ?? cents;

const sumOf = (amounts: number[]) => amounts.reduce((sum, cents) => sum + cents, 0);

/**
 * How much of `received` belongs to each invoice, if it pays all of them. The shares include passed-on card fees only
 * if `received` does.
 */
export function sharesOf(received: number, invoices: Payable[]): number[] {
  const totals = invoices.map(({ cents }) => cents);
  return sumOf(totals) === received ? totals : invoices.map(faceOf);
}

export const invoicesAddUpTo = (received: number, invoices: Payable[]): boolean =>
  sumOf(sharesOf(received, invoices)) === received;

/**
 * Returns the invoice with `received` as its amount if that pays it in full, for example without the card fee.
 * Otherwise returns the invoice unchanged.
 */
export const withAmountPaid = <T extends Payable>(received: number, invoice: T): T =>
  received === invoice.faceCents || received === invoice.receivedCents
    ? { ...invoice, cents: received }
    : invoice;
