import type { Payable } from './types.ts';

export const faceOf = ({ cents, faceCents }: Payable): number => faceCents ?? cents;

const sumOf = (amounts: number[]) => amounts.reduce((sum, cents) => sum + cents, 0);

/**
 * Each invoice's share of a payment for all of them: its face, or its total if the client has transferred the card fees
 * too.
 */
export function sharesOf(received: number, invoices: Payable[]): number[] {
  const totals = invoices.map(({ cents }) => cents);
  return sumOf(totals) === received ? totals : invoices.map(faceOf);
}

/** The invoices together ask for exactly this payment. */
export const areAsked = (received: number, invoices: Payable[]): boolean =>
  sumOf(sharesOf(received, invoices)) === received;

/**
 * The invoice with `received` as its amount, if that pays or has paid it in full. Such a payment may lack the card fee.
 */
export const askedFor = <T extends Payable>(received: number, invoice: T): T =>
  received === invoice.faceCents || received === invoice.receivedCents
    ? { ...invoice, cents: received }
    : invoice;
