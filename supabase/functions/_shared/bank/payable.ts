import type { Payable } from './types.ts';

export const faceOf = ({ cents, faceCents }: Payable): number => faceCents ?? cents;

const sumOf = (amounts: number[]) => amounts.reduce((sum, cents) => sum + cents, 0);

/** What each invoice gets of a payment for all of them: its face. Some clients transfer the card fees too. */
export function sharesOf(received: number, invoices: Payable[]): number[] {
  const totals = invoices.map(({ cents }) => cents);
  return sumOf(totals) === received ? totals : invoices.map(faceOf);
}

/** The invoices together ask for exactly this payment. */
export const areAsked = (received: number, invoices: Payable[]): boolean =>
  sumOf(sharesOf(received, invoices)) === received;

/** The invoice as it counts for a payment of `received`: one of exactly the face pays it in full too, or has paid it. */
export const askedFor = <T extends Payable>(received: number, invoice: T): T =>
  received === invoice.faceCents || received === invoice.receivedCents
    ? { ...invoice, cents: received }
    : invoice;
