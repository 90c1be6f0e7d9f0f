import type { Payable } from './types.ts';

export const faceOf = ({ cents, faceCents }: Payable): number => faceCents ?? cents;

/** The invoice as it counts for a payment of `received`: one of exactly the face pays it in full where that is allowed. */
export const askedFor = <T extends Payable>(received: number, invoice: T): T =>
  invoice.payableAtFace && received === invoice.faceCents ? { ...invoice, cents: received } : invoice;
