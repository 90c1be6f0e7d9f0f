import { isRecord } from '../isRecord.ts';
import { withSingleStops } from '../sentences.ts';
import { OPEN_INVOICE_STATUSES } from '../states.ts';

// The ways to pay that a business names on its invoices, and in which the app takes no part.

export const PAYMENT_METHOD_ORDER = ['zelle', 'venmo', 'cash_app', 'check', 'cash'] as const;
export type InstructedMethod = (typeof PAYMENT_METHOD_ORDER)[number];

export interface HowToPayLine {
  method: InstructedMethod;
  /** In English, as invoices are. */
  label: string;
  detail: string | null;
  extra: string | null;
}

type Fields = Record<string, unknown>;

const LABELS = { zelle: 'Zelle', venmo: 'Venmo', cash_app: 'Cash App', check: 'Check', cash: 'Cash' };

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');
const withSign = (sign: string, name: string) => (name.startsWith(sign) ? name : sign + name);

/** Some rows hold the instructions as JSON text. */
export function parsePaymentInstructions(stored: unknown): Fields {
  if (typeof stored !== 'string') return isRecord(stored) ? stored : {};
  try {
    return parsePaymentInstructions(JSON.parse(stored));
  } catch {
    return {};
  }
}

export function formatZelleRecipient(recipient: string): string {
  const number = /^1?(\d{3})(\d{3})(\d{4})$/.exec(recipient.replace(/\D/g, ''));
  return number && !recipient.includes('@') ? `(${number[1]}) ${number[2]}-${number[3]}` : recipient;
}

/** Null when the method lacks what a client needs to use it. */
function detailsOf(method: InstructedMethod, fields: Fields, businessName?: string | null) {
  const needing = (value: unknown, format: (text: string) => string) =>
    textOf(value) ? { detail: format(textOf(value)), extra: null } : null;
  switch (method) {
    case 'zelle':
      return needing(fields.to, formatZelleRecipient);
    case 'venmo':
      return needing(fields.handle, (handle) => withSign('@', handle));
    case 'cash_app':
      return needing(fields.tag, (tag) => withSign('$', tag));
    case 'check':
      return {
        detail: textOf(fields.payable_to) || textOf(businessName) || null,
        extra: textOf(fields.mail_to) || null,
      };
    case 'cash':
      return { detail: null, extra: null };
  }
}

interface LineOptions {
  businessName?: string | null;
  preferred?: string | null;
}

export function howToPayLines(
  stored: unknown,
  { businessName, preferred }: LineOptions = {},
): HowToPayLine[] {
  const instructions = parsePaymentInstructions(stored);
  return PAYMENT_METHOD_ORDER.flatMap((method) => {
    const fields = instructions[method];
    const details = isRecord(fields) && fields.on === true && detailsOf(method, fields, businessName);
    return details ? { method, label: LABELS[method], ...details } : [];
  }).sort((a, b) => Number(b.method === preferred) - Number(a.method === preferred));
}

export const hasUsableInstructions = (stored: unknown): boolean => howToPayLines(stored).length > 0;

/** One or two sentences for each line, in English, as invoices are. */
export function howToPayTextLines(
  lines: readonly HowToPayLine[],
  invoiceNumber?: string | number | null,
  hasOtherWays = false,
): string[] {
  const number = String(invoiceNumber ?? '').trim();
  const reference = (place: string) => (number ? ` Put INV-${number} in the ${place}.` : '');
  const sentenceOf = ({ method, label, detail, extra }: HowToPayLine): string => {
    switch (method) {
      case 'zelle':
        return `Zelle: send to ${detail}.${reference('memo')}`;
      case 'venmo':
      case 'cash_app':
        return `${label}: ${detail}.${reference('note')}`;
      case 'check':
        return `Check: payable to ${detail ?? 'the business'}.${extra ? ` Mail to ${extra}.` : ''}`;
      case 'cash':
        return hasOtherWays || lines.length > 1 ? 'Cash is fine too.' : 'Pay in cash.';
    }
  };
  return lines.map((line) => withSingleStops(sentenceOf(line)));
}

export const invoiceAsksForPayment = (status: unknown, isPaid?: boolean | null): boolean =>
  !isPaid && OPEN_INVOICE_STATUSES.some((open) => open === status);
