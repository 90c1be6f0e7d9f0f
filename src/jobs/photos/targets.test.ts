import { expect, test } from 'vitest';
import {
  invoicePhotoCapInvoiceId,
  invoicePhotoTarget,
  jobPhotosContext,
  type JobOrInvoiceRow,
} from './targets';

const job = '0a1b2c3d-0000-4000-8000-00000000000A';
const invoice = '0a1b2c3d-0000-4000-8000-00000000000b';

test.each<[string, JobOrInvoiceRow | null, object | null, string | null]>([
  ['nothing', null, null, null],
  ['a job', { id: job }, { jobId: job }, null],
  ['a billed job', { id: job, invoice_id: invoice }, { jobId: job }, invoice],
  [
    'an invoice, which goes before its job',
    { id: job, _invoiceId: invoice, invoice_id: job },
    { invoiceId: invoice },
    invoice,
  ],
  ['an invoice of no sound id', { id: job, _invoiceId: 'draft', invoice_id: invoice }, null, invoice],
  ['a row made up for an invoice', { id: `standalone-inv-${invoice}` }, null, null],
  ['one made up for an instalment', { id: job, _isSeasonalInvoice: true }, null, null],
])('whose photos a row shows: %s', (_case, row, target, capInvoiceId) => {
  expect(invoicePhotoTarget(row)).toEqual(target);
  expect(invoicePhotoCapInvoiceId(row)).toBe(capInvoiceId);
});

test.each([
  ['not sent yet', { invoice_id: invoice, payment_status: 'unpaid' }, 'job'],
  ['sent', { invoice_id: invoice, payment_status: 'invoiced' }, 'invoice'],
  ['of no known state', { invoice_id: invoice }, 'job'],
  ['none', { payment_status: 'paid' }, 'job'],
] as const)('new photos of a job show at once when its client has the invoice: %s', (_case, row, context) => {
  expect(jobPhotosContext(row)).toBe(context);
});
