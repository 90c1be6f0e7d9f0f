import { expect, test } from 'vitest';
import { sendRequests, tellSecrets } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice, withCardAccount } from '../../../tests/support/cards.ts';
import { aJob } from '../../../tests/support/records.ts';

const backend = freshBackend();
withCardAccount(backend);

test('a draft follows the price of its visit until it is sent, and goes on billing the work that was added to it', async () => {
  const region = backend.regions.AU;
  const more = aJob({ service_type: 'Mowing', status: 'completed', payment_status: 'no_invoice', price: 0 });
  const items = [
    { id: 'primary', description: 'Mowing', price: '40' },
    { id: 'more', description: 'Mowing', price: '20', source_job_id: more.id },
  ];
  const [draft, sent] = [
    await anOwedInvoice(backend, { status: 'draft', items }),
    await anOwedInvoice(backend, { items, last_sent_at: new Date().toISOString() }),
  ];
  await backend.insert('jobs', [{ ...more, client_id: draft.clientId, bill_to_invoice_id: draft.invoiceId }]);
  await tellSecrets(region);
  await region.db.query(
    `update jobs set service_type = 'Mowing', price = 170, extra_items = '[{"description": "Mowing", "price": 20}]'
     where id = any ($1)`,
    [[draft.jobId, sent.jobId]],
  );
  await sendRequests(region);

  await expect.poll(async () => (await draft.now()).total_amount).toBe(170);
  expect((await draft.now()).items).toEqual([
    { id: 'primary', description: 'Mowing', price: 150 },
    { id: 'extra-0', description: 'Mowing', price: 20, source_job_id: more.id },
  ]);
  expect(await sent.now()).toMatchObject({ total_amount: 60, items });
});
