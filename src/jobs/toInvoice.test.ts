import { expect, test } from 'vitest';
import { MONEY_COMMITTED_STATES, NOTHING_PAID_STATES } from '@/core/states';
import { freshBackend } from '../../tests/support/backend';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../tests/support/records';
import { isOwedByHand, isToInvoice } from './toInvoice';

const backend = freshBackend();

test('the app and the database agree on what is to be invoiced, and what is owed without an invoice', async () => {
  const client = aClient();
  const client_id = client.id;
  const plan = aSeasonalPlan({ client_id });
  const [draft, sent, declined] = [
    anInvoice({ client_id, status: 'draft' }),
    anInvoice({ client_id, last_sent_at: '2025-01-06T08:00:00Z' }),
    anInvoice({ client_id, status: 'failed', last_sent_at: '2025-01-06T08:00:00Z' }),
  ];
  const work = [
    ...[...NOTHING_PAID_STATES, ...MONEY_COMMITTED_STATES].map((payment_status) => ({ payment_status })),
    { price: 0 },
    { status: 'pending' },
    ...(['unpaid', 'invoiced'] as const).flatMap((payment_status) => [
      { payment_status, seasonal_plan_id: plan.id },
      { payment_status, bill_to_invoice_id: sent!.id },
    ]),
    { invoice_id: draft!.id },
    { invoice_id: sent!.id, payment_status: 'invoiced' },
    { invoice_id: declined!.id, payment_status: 'failed' },
  ] as const;
  await backend.insert('clients', [client]);
  await backend.insert('seasonal_plans', [plan]);
  await backend.insert('invoices', [draft!, sent!, declined!]);
  await backend.insert(
    'jobs',
    work.map((fields) => aJob({ client_id, status: 'completed', ...fields })),
  );
  const { rows } = await backend.regions.AU.db.query(
    `select to_jsonb(job) as job, private.is_to_invoice(job) as is_to_invoice,
       exists (select from owed where id = job.id) as is_owed
     from jobs job where client_id = $1`,
    [client_id],
  );
  expect(rows).toHaveLength(work.length);
  expect(rows).toEqual(
    rows.map(({ job }) => ({ job, is_to_invoice: isToInvoice(job), is_owed: isOwedByHand(job) })),
  );
});
