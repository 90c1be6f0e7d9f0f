import type { Temporal } from 'temporal-polyfill';
import type { FeedInvoice, FeedPayment } from '../types';
import { sampleInvoice, samplePayment } from './sampleRecords';

// The made-up American business of the walkthrough.

export const SAMPLE_CLIENTS = {
  propertyGroup: { id: 'sample-property-group', name: 'Halvorsen Property Management' },
  dental: { id: 'sample-dental', name: 'Maple Dental' },
  featured: { id: 'sample-featured', name: 'Marisol T' },
  otherPerson: { id: 'sample-other-person', name: 'Derek W' },
  association: { id: 'sample-association', name: 'Willow Creek HOA' },
  couple: { id: 'sample-couple', name: 'Sam & Priya K' },
} as const;
type ClientKey = keyof typeof SAMPLE_CLIENTS;

export const SAMPLE_INVOICE_IDS = {
  propertyGroup: 'sample-inv-1038',
  association: 'sample-inv-1039',
  dental: 'sample-inv-1041',
  featured: 'sample-inv-1042',
  otherPerson: 'sample-inv-1043',
  couple: 'sample-inv-1044',
  featuredNext: 'sample-inv-1051',
} as const;

export const SAMPLE_PAYMENT_IDS = {
  propertyGroup: 'sample-pay-property-group',
  dental: 'sample-pay-dental',
  featured: 'sample-pay-featured',
  association: 'sample-pay-association',
  couple: 'sample-pay-couple',
  stripe: 'sample-pay-stripe',
  hardware: 'sample-pay-hardware',
  featuredNext: 'sample-pay-featured-next',
} as const;

export const SAMPLE_BANK = { name: 'Lakeside Bank', accountLabel: 'Business Checking', mask: '4417' };

const CENTS = {
  propertyGroup: 185_00,
  association: 420_00,
  dental: 96_00,
  featured: 85_00,
  otherPerson: 85_00,
  couple: 120_00,
} satisfies Record<ClientKey, number>;

/** The description of the dental practice's payment. Its payer is remembered from the start. */
export const DENTAL_LINE = 'MAPLE DENTAL LLC ACH PMT';
const FEATURED_LINE = 'ZELLE FROM MARISOL TORRES';

const dayBefore = (now: Temporal.ZonedDateTime, days: number): string =>
  now.toPlainDate().subtract({ days }).toString();

const invoiceOf = (key: ClientKey, id: string, issuedAt: string): FeedInvoice =>
  sampleInvoice({
    id,
    number: Number(id.replace(/\D/g, '')),
    clientId: SAMPLE_CLIENTS[key].id,
    clientName: SAMPLE_CLIENTS[key].name,
    cents: CENTS[key],
    currency: 'USD',
    issuedAt,
  });

export const buildSampleInvoices = (now: Temporal.ZonedDateTime): FeedInvoice[] =>
  (
    [
      ['propertyGroup', 9],
      ['association', 8],
      ['dental', 6],
      ['featured', 4],
      ['otherPerson', 3],
      ['couple', 2],
    ] as const
  ).map(([key, daysAgo]) => invoiceOf(key, SAMPLE_INVOICE_IDS[key], dayBefore(now, daysAgo)));

const paymentOf = (
  key: keyof typeof SAMPLE_PAYMENT_IDS,
  description: string,
  amountMinor: number,
  date: string | null,
): FeedPayment =>
  samplePayment({ id: SAMPLE_PAYMENT_IDS[key], description, amountMinor, currency: 'USD', date });

export const buildSamplePayments = (now: Temporal.ZonedDateTime): FeedPayment[] => [
  paymentOf(
    'propertyGroup',
    'ACH CREDIT HALVORSEN PROP MGMT INV1038',
    CENTS.propertyGroup,
    dayBefore(now, 1),
  ),
  paymentOf('dental', DENTAL_LINE, CENTS.dental, dayBefore(now, 2)),
  paymentOf('featured', FEATURED_LINE, CENTS.featured, dayBefore(now, 1)),
  paymentOf('association', 'MOBILE DEPOSIT', CENTS.association, dayBefore(now, 3)),
  paymentOf('couple', 'CASH APP *PRIYA K', CENTS.couple, null),
  paymentOf('stripe', 'STRIPE TRANSFER', 312_40, dayBefore(now, 2)),
  paymentOf('hardware', 'GREENLEAF TURF SUPPLY CO', -48_12, dayBefore(now, 1)),
];

export function buildFeaturedNextPayment(now: Temporal.ZonedDateTime): {
  invoice: FeedInvoice;
  payment: FeedPayment;
} {
  const today = dayBefore(now, 0);
  return {
    invoice: invoiceOf('featured', SAMPLE_INVOICE_IDS.featuredNext, today),
    payment: paymentOf('featuredNext', FEATURED_LINE, CENTS.featured, today),
  };
}
