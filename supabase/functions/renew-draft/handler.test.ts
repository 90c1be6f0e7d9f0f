/*
 * Changes visits in the database, sends the scheduler's requests and checks what renew-draft has
 * made of the invoices. The requests are answered in the background, so the test polls for their
 * results.
 */
import { expect, test } from 'vitest';
import { sendRequests, tellSecrets } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice, withCardAccount } from '../../../tests/support/cards.ts';
import { aJob } from '../../../tests/support/records.ts';

const backend = freshBackend();
withCardAccount(backend);

test('a draft follows its visit until it is sent, and goes on billing the work that was added to it', async () => {
  const region = backend.regions.AU;
  const more = aJob({ service_type: 'Mowing', status: 'completed', payment_status: 'no_invoice', price: 0 });
  const items = [
    { id: 'primary', description: 'Mowing', price: '40' },
    { id: 'more', description: 'Mowing', price: '20', source_job_id: more.id },
  ];
  // All three start at 40 + 20 = 60, so an invoice that was left alone can be told by its total.
  const [draft, shared, sent] = [
    await anOwedInvoice(backend, { status: 'draft', items }),
    await anOwedInvoice(backend, { status: 'draft', items }),
    await anOwedInvoice(backend, { items, last_sent_at: new Date().toISOString() }),
  ];
  // The first job is work added to the draft's bill. The second gives the shared invoice another
  // visit, and one visit's price can't stand for both.
  await backend.insert('jobs', [
    { ...more, client_id: draft.clientId, bill_to_invoice_id: draft.invoiceId },
    aJob({ client_id: shared.clientId, invoice_id: shared.invoiceId }),
  ]);
  await tellSecrets(region);
  await region.db.query(
    `update jobs set service_type = 'Mowing', price = 170, extra_items = '[{"description": "Mowing", "price": 20}]'
     where id = any ($1)`,
    [[shared.jobId, sent.jobId, draft.jobId]],
  );
  await sendRequests(region);

  const renewed = () => backend.faults.requests({ path: /renew-draft/ }).map(({ status }) => status);
  await expect.poll(renewed).toEqual([200, 200]);

  // The visit's price of 170 includes its extras, so the primary item gets 170 - 20 = 150. The
  // extra keeps the link to the added job.
  expect(await draft.now()).toMatchObject({
    total_amount: 170,
    items: [
      { id: 'primary', description: 'Mowing', price: 150 },
      { id: 'extra-0', description: 'Mowing', price: 20, source_job_id: more.id },
    ],
  });
  // Both items are called Mowing, so a match by description alone could link the wrong one. The
  // match above ignores additional properties and wouldn't notice.
  expect((await draft.now()).items).not.toHaveProperty('0.source_job_id');
  for (const { now } of [shared, sent]) expect(await now()).toMatchObject({ total_amount: 60, items });

  // The second round goes back to the earlier name, which must renew the draft just as the first
  // change did.
  for (const service of ['Hedge trim', 'Mowing']) {
    await region.db.query('update jobs set service_type = $2 where id = $1', [draft.jobId, service]);
    await sendRequests(region);
    await expect.poll(draft.now).toMatchObject({ total_amount: 170, items: [{ description: service }, {}] });
    await expect.poll(draft.now).toMatchObject({ job: { drafted_work: null } });
  }
});
