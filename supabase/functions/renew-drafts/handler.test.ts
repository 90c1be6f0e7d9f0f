/*
 * Changes visits, business settings and a contract in the database, runs the scheduled renewal and
 * checks the drafts' items and totals. Each run reads the list of outdated drafts, renews them and
 * removes their entries from it. The helper waits for the whole run, so the tests can read the
 * results directly without polling.
 */
import { backgroundWork } from '../../../local/functions.ts';
import { expect, onTestFinished, test } from 'vitest';
import { sendRequests, storeSecrets } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice, setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { aContract, aJob } from '../../../tests/support/records.ts';

const backend = freshBackend();
withCardAccount(backend);

/** Waits for the end of the run, as requests during a run wait for the next one. */
async function renewDrafts() {
  await sendRequests(backend.regions.AU);
  await backgroundWork();
}

test('a draft follows its visit until it is sent, and goes on billing the work that was added to it', async () => {
  const region = backend.regions.AU;
  const more = aJob({ service_type: 'Mowing', status: 'completed', payment_status: 'no_invoice', price: 0 });
  const items = [
    { id: 'primary', description: 'Mowing', price: '40' },
    { id: 'more', description: 'Mowing', price: '20', source_job_id: more.id },
  ];
  // Each starts at 40 + 20 = 60: one draft to renew, one that will bill two visits, and one
  // already sent. The last two must keep that total.
  const [draft, shared, sent] = [
    await anOwedInvoice(backend, { status: 'draft', items }),
    await anOwedInvoice(backend, { status: 'draft', items }),
    await anOwedInvoice(backend, { items, last_sent_at: new Date().toISOString() }),
  ];
  // The link bill_to_invoice_id marks work added to the draft's bill, while invoice_id makes the
  // other job a second visit of the shared invoice.
  await backend.insert('jobs', [
    { ...more, client_id: draft.clientId, bill_to_invoice_id: draft.invoiceId },
    aJob({ client_id: shared.clientId, invoice_id: shared.invoiceId }),
  ]);
  await storeSecrets(region);
  await region.db.query(
    `update jobs set service_type = 'Mowing', price = 170, extra_items = '[{"description": "Mowing", "price": 20}]'
     where id = any ($1)`,
    [[shared.jobId, sent.jobId, draft.jobId]],
  );
  await renewDrafts();

  // The price of 170 covers the whole visit with its extra of 20, which leaves 150 for the primary
  // item. The extra takes over the link to the added job, so that work is still billed here.
  expect(await draft.now()).toMatchObject({
    total_amount: 170,
    items: [
      { id: 'primary', description: 'Mowing', price: 150 },
      { id: 'extra-0', description: 'Mowing', price: 20, source_job_id: more.id },
    ],
  });
  // Checked apart because toMatchObject passes over properties it wasn't given. The two items
  // share a description, so the link could land on the wrong one.
  expect((await draft.now()).items).not.toHaveProperty('0.source_job_id');
  for (const { now } of [shared, sent]) expect(await now()).toMatchObject({ total_amount: 60, items });

  // The new name and the return to the old one must each reach the draft. The total stays at 170,
  // as only the description changes.
  for (const service of ['Hedge trim', 'Mowing']) {
    await region.db.query('update jobs set service_type = $2 where id = $1', [draft.jobId, service]);
    await renewDrafts();
    expect(await draft.now()).toMatchObject({
      total_amount: 170,
      items: [{ description: service }, {}],
      job: { drafted_work: null },
    });
  }
});

test('a draft follows the business into its tax, and loses the card fee once its client has signed the price', async () => {
  const region = backend.regions.AU;
  await setBusiness(backend, { country: 'US', custom_tax_rate: 10 });
  // Runs even if an expectation fails, so the changed country and tax don't reach other tests that
  // use this business.
  onTestFinished(() =>
    setBusiness(backend, { country: 'AU', custom_tax_rate: null, is_gst_registered: false }),
  );
  const items = [{ description: 'Lawn mowing', price: 60 }];
  // The total is the price of 60 with a card fee of 2.82 passed on to the client. There is no tax
  // in it, as the business isn't registered yet.
  const draft = await anOwedInvoice(backend, {
    status: 'draft',
    items,
    total_amount: 62.82,
    fees_passed: true,
  });
  await storeSecrets(region);
  // Only the business changes here, not the visit, and the draft must still be renewed. Tax of 10%
  // on 60 gives 6, so 66 net, and the card fee brings the total to 69.
  await setBusiness(backend, { is_gst_registered: true });
  await renewDrafts();
  expect(await draft.now()).toMatchObject({ gst_amount: 6, net_amount: 66, total_amount: 69 });

  const terms = { priceBasis: 'per_visit', serviceDescription: 'Lawn mowing', startDate: '2025-01-01' };
  // Stored as sent first, so that the signature comes as a change of its own.
  const contract = aContract({
    client_id: draft.clientId,
    status: 'sent',
    terms: { ...terms, endDate: '2025-12-31' },
  });
  await backend.insert('contracts', [contract]);
  await region.db.query(`update contracts set status = 'signed' where id = $1`, [contract.id]);
  await renewDrafts();
  // The signed price leaves no room for the fee: the total falls from 69 to the 66 of price and
  // tax.
  expect(await draft.now()).toMatchObject({ total_amount: 66, fees_passed: false });
});
