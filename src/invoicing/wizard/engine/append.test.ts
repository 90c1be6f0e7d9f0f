/*
 * Checks, case by case, when an extra job can't be added to an existing invoice and which reason
 * is given. Each row changes an otherwise acceptable invoice and its main job, and names the
 * expected reason, or null if the extra may be added.
 */
import { expect, test } from 'vitest';
import { aJob, anInvoice } from '../../../../tests/support/records';
import { appendFallbackReasonFor } from './append';

/**
 * The extra job to be billed. Its client matches the main job's unless a row says otherwise.
 */
const followUp = aJob({ client_id: 'ada' });

// A null in place of the fields means that the record is gone. Some rows also fix the order of the
// checks: a paid seasonal invoice is reported as seasonal, and a paid invoice without its job as
// paid.
test.each([
  [{}, {}, null],
  [{ status: 'draft' }, {}, null],
  [{ status: 'failed' }, { payment_status: 'failed' }, null],
  [null, {}, 'The invoice this extra was booked for no longer exists'],
  [{ type: 'quote' }, {}, 'Invoice #1042 is a quote'],
  [{ seasonal_plan_id: 'plan', status: 'paid' }, {}, 'Invoice #1042 is a seasonal instalment'],
  [{ status: 'paid' }, null, 'Invoice #1042 is already paid'],
  [{ status: 'void', invoice_number: null }, {}, 'That invoice was voided'],
  [{ processing_at: '2025-01-06T08:00:00Z' }, {}, 'Invoice #1042 has a payment settling'],
  [{ status: 'refunded' }, {}, "Invoice #1042 can't take another line"],
  [{ items: [{ prepaid_visits: 2 }] }, {}, 'Invoice #1042 is a prepaid bundle'],
  [{}, null, 'The job on invoice #1042 is gone'],
  [{}, { client_id: 'bob' }, 'Invoice #1042 belongs to a different client'],
  [{}, { payment_status: 'prepaid' }, 'Invoice #1042 is already settled'],
] satisfies [Parameters<typeof anInvoice>[0] | null, Parameters<typeof aJob>[0] | null, string | null][])(
  'a follow-up for the invoice %j with the job %j: %s',
  (invoice, mainJob, expected) => {
    const reason = appendFallbackReasonFor(
      invoice && anInvoice({ invoice_number: 1042, ...invoice }),
      mainJob && aJob({ client_id: 'ada', ...mainJob }),
      followUp,
    );
    // Compares only the text before the first comma, so the rest of a reason can change freely.
    expect(reason?.split(',')[0] ?? null).toBe(expected);
  },
);
