/*
 * Runs `upsertInvoice` against a test backend with a real SQL database, and judges it mostly by
 * the rows it leaves for documents and visits. The main rule is that a save repeated after a
 * failure leaves one document, holding the latest items. Requests are made to fail or stall by the
 * patterns below, and direct SQL plays the part of a client or colleague who changes a row between
 * two steps. Saves with a visit must also leave its link and price in line with the invoice.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { t } from '@/i18n/messages';
import { jobToLineItems } from '../lines/jobLines';
import { queueJobChange } from '@/jobs/writes/writeJob';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice } from '../../../tests/support/cards.ts';
import { aSendRequest, aVisitToBill, documentsOf } from '../../../tests/support/invoiceSending.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { upsertInvoice } from './upsertInvoice';

const backend = freshBackend();
const phone = freshPhone(backend);
/**
 * This goes directly to the database, so it passes none of the app's own checks and can put a row
 * in whatever state a test needs.
 */
const sql = (text: string, ...values: unknown[]) => backend.regions.AU.db.query(text, values);

/**
 * Matches both ways of storing a new document: the `add_visit_invoice` call for a visit, and a
 * plain insert for a document without one.
 */
const INSERT = { method: 'POST', path: /add_visit_invoice|v1\/invoices/ };
const UPDATE = { method: 'PATCH', path: '/rest/v1/invoices' };
const JOB_WRITE = { method: 'PATCH', path: '/rest/v1/jobs' };
const NOW = new Date().toISOString();
const hedging = { items: [{ description: 'Hedging', price: 75 }] };
/**
 * The prefix makes `isStandaloneInvoice` true. Each call gives a new id, so a second attempt can't
 * be recognised by its job id, only by its client.
 */
const standalone = <Client>(clients: Client) => ({ id: `standalone-inv-${crypto.randomUUID()}`, clients });

test('a new invoice is a numbered draft, and its visit is worth one visit of a bundle', async () => {
  const visit = await aVisitToBill(backend, {}, { invoice_name: 'Fern & Co', email: 'ada@test.example' });
  // One visit of this bundle is worth 270 / 6 = 45, which becomes the visit's price. The invoice
  // totals 270 + 40 = 310, since an item's `price` is for the whole line and isn't multiplied by
  // its quantity of 2.
  const bundle = { description: 'Mowing', price: 270, prepaid_visits: 6, price_per_visit: 45 };
  const items = [bundle, { description: 'Weeding', price: 40, quantity: 2 }];
  const saved = await upsertInvoice(aSendRequest(visit, { items }));

  expect(saved.shareToken).toMatch(/^[0-9a-f]{32}$/);
  // On an array `toMatchObject` also compares the length, so here and below a surplus document
  // fails the test.
  expect(await documentsOf(backend, visit.clients.id)).toMatchObject([
    {
      id: saved.invoiceId,
      invoice_number: saved.invoiceNumber,
      share_token: saved.shareToken,
      type: 'invoice',
      status: 'draft',
      total_amount: 310,
      items,
      client_name_snapshot: 'Fern & Co',
      client_email_snapshot: 'ada@test.example',
    },
  ]);
  expect(await phone.read(visit.id)).toMatchObject({ invoice_id: saved.invoiceId, price: 45 });
  // The weeding has a quantity, and one such item is enough for `billVisit` to mark the client.
  const { rows } = await sql('select unit_billing from clients where id = $1', visit.clients.id);
  expect(rows).toEqual([{ unit_billing: true }]);
});

test('a visit takes over what its invoice bills, so that it can be billed alike once that is void', async () => {
  const hours = (quantity: number) =>
    ({ description: 'Hedging', quantity, unit: 'H', unit_price: 20 }) as const;
  // Only the visit's line knows the duration of 60 minutes; the invoice's items don't carry it. So
  // the saves below must not simply replace the visit's lines with the items.
  const unit_line_items = [{ ...hours(3), id: 'a', total: 60, unit_duration: 60 }];
  const visit = await aVisitToBill(backend, { price: 60, unit_line_items });
  const linesNow = async () => jobToLineItems(await phone.read(visit.id));

  await upsertInvoice(aSendRequest(visit, { items: [{ ...hours(3), price: 60 }] }));
  expect(await linesNow()).toMatchObject([{ qty: 3, duration_min: 60 }]);
  const [loaded] = await documentsOf(backend, visit.clients.id);
  await upsertInvoice(aSendRequest(visit, { loaded, items: [{ ...hours(4), price: 80 }] }));
  expect(await linesNow()).toMatchObject([{ qty: 4, amount: 80 }]);

  // This save still uses the visit as it was at first.
  const [changed] = await documentsOf(backend, visit.clients.id);
  await upsertInvoice(aSendRequest(visit, { loaded: changed, items: [{ ...hours(3), price: 60 }] }));
  // The stale visit already says 3 hours while the stored one says 4. Comparing the items with the
  // stale copy alone would find nothing to change and leave the 4.
  expect(await linesNow()).toMatchObject([{ qty: 3, amount: 60, duration_min: 60 }]);
});

test('work that was added on the invoice, and taken off again, leaves the price of the service itself', async () => {
  const visit = await aVisitToBill(backend, { price: 300, service_type: 'House wash' });
  const wash = { description: 'House wash', price: 300 };
  const gutters = { description: 'Gutters', price: 50 };
  // Each call reads the visit and its document afresh, as if the user reopened the invoice. The
  // first call finds no document and so creates one; the later ones save over it.
  const billed = async (...items: (typeof wash)[]) => {
    const stored = await phone.read(visit.id);
    const [loaded] = await documentsOf(backend, visit.clients.id);
    await upsertInvoice(aSendRequest({ ...visit, ...stored }, { loaded, items }));
    return jobToLineItems(await phone.read(visit.id)).map(({ description, amount }) => [description, amount]);
  };
  expect(await billed(wash, gutters)).toEqual([
    ['House wash', 300],
    ['Gutters', 50],
  ]);
  // The service stays on the visit at 0 when the invoice no longer bills it, so that it can get
  // its 300 back in the next step.
  expect(await billed(gutters)).toEqual([
    ['House wash', 0],
    ['Gutters', 50],
  ]);
  expect(await billed(wash)).toEqual([['House wash', 300]]);
});

test('a quote has its validity, and touches no visit', async () => {
  const { clients } = await aVisitToBill(backend);
  const quoteValidity = { valid_until: '2031-01-14', valid_days: 14 };
  await upsertInvoice(aSendRequest(standalone(clients), { isQuote: true, quoteValidity }));
  expect(await documentsOf(backend, clients.id)).toMatchObject([{ type: 'quote', ...quoteValidity }]);
  // Without a visit `billVisit` is skipped, so no job may be written, not even with unchanged
  // values.
  expect(backend.faults.requests(JOB_WRITE)).toEqual([]);
});

describe('one visit, one invoice', () => {
  // A lost answer means that the server did the work but the phone never heard of it. The insert
  // links the visit in the same step, so the visit is linked even when the later job write is cut.
  test.each([
    ["the insert's answer is lost", INSERT, 'lost-answer'],
    ['the insert is cut', INSERT, 'cut'],
    ["the link's answer is lost", JOB_WRITE, 'lost-answer'],
    ['the link is cut', JOB_WRITE, 'cut'],
  ] as const)('when %s and the owner tries again', async (_case, request, fault) => {
    const visit = await aVisitToBill(backend);
    backend.faults.next(request, fault);
    await expect(upsertInvoice(aSendRequest(visit))).rejects.toThrow(t('common.dbErrNoConnection'));
    // If the draft was stored, the visit is linked to it. Otherwise another phone would bill the visit again.
    const [landed] = await documentsOf(backend, visit.clients.id);
    expect((await phone.read(visit.id)).invoice_id).toBe(landed?.id ?? null);

    // The second attempt bills 75 instead of 60, which shows that it wrote its own items over the
    // first draft and didn't just return it.
    const { invoiceId, shareToken } = await upsertInvoice(aSendRequest(visit, hedging));
    expect(await documentsOf(backend, visit.clients.id)).toMatchObject([
      { id: invoiceId, share_token: shareToken, total_amount: 75 },
    ]);
    expect(await phone.read(visit.id)).toMatchObject({ invoice_id: invoiceId, price: 75 });
  });

  test('when the link meets an expired sign-in', async () => {
    const visit = await aVisitToBill(backend);
    // The refusal comes after the invoice was stored. The call has to recover by itself, without
    // an error for the user or a second document.
    backend.faults.next(JOB_WRITE, { status: 401, body: { code: 'PGRST301', message: 'JWT expired' } });
    const { invoiceId } = await upsertInvoice(aSendRequest(visit));
    expect(await documentsOf(backend, visit.clients.id)).toMatchObject([{ id: invoiceId }]);
  });

  test("when another phone's invoice is paid already", async () => {
    const visit = await aVisitToBill(backend);
    const first = await upsertInvoice(aSendRequest(visit));
    await sql("update invoices set status = 'paid' where id = $1", first.invoiceId);
    // The first save has finished and this request has no `loaded`, so it arrives like one from a
    // phone that doesn't know the invoice. `saveOver` then finds it paid and throws before
    // `billVisit`, which is why the visit keeps its price of 60.
    await expect(upsertInvoice(aSendRequest(visit, hedging))).rejects.toThrow(
      t('invoiceWizard.justPaidOrCancelled'),
    );
    expect(await documentsOf(backend, visit.clients.id)).toMatchObject([{ status: 'paid' }]);
    expect(await phone.read(visit.id)).toMatchObject({ invoice_id: first.invoiceId, price: 60 });
  });

  test.each([
    ['was marked paid', { payment_status: 'paid' }],
    ['was taken from the prepaid ones', { payment_status: 'prepaid' }],
    ['was deleted', { archived: true }],
  ] as const)('and none once the visit itself %s', async (_case, fields) => {
    const visit = await aVisitToBill(backend, { status: 'completed', ...fields });
    await expect(upsertInvoice(aSendRequest(visit))).rejects.toThrow(t('phase3.bookingChanged'));
    // The visit has to be refused no later than the insert. If only the link were refused, a draft
    // without a visit would remain.
    expect(await documentsOf(backend, visit.clients.id)).toEqual([]);
  });

  test('but a void one makes way', async () => {
    const { jobId, clientId } = await anOwedInvoice(backend, { status: 'void' });
    const saved = await upsertInvoice(aSendRequest({ id: jobId, clients: { id: clientId, name: 'Ada' } }));
    // The visit must now point to the new invoice, no longer to the void one.
    expect(await phone.read(jobId)).toMatchObject({ invoice_id: saved.invoiceId });
  });
});

test.each([
  ['draft', [{ total_amount: 75 }]],
  ['sent', [{ total_amount: 60 }, { total_amount: 75 }]],
])('without a visit, the row of a lost answer is only written over as a draft: %s', async (status, rows) => {
  const { clients } = await aVisitToBill(backend);
  backend.faults.next(INSERT, 'lost-answer');
  await expect(upsertInvoice(aSendRequest(standalone(clients)))).rejects.toThrow();
  // The first save was stored, though its answer was lost. As a draft it is taken for the same
  // work and overwritten, leaving one row of 75. Once sent, it may be for other work, so the 60
  // stays and the 75 gets a row of its own.
  await sql('update invoices set status = $1 where client_id = $2', status, clients.id);
  await upsertInvoice(aSendRequest(standalone(clients), hedging));
  expect(await documentsOf(backend, clients.id)).toMatchObject(rows);

  // After a successful save the kept id is forgotten, so the same client's next document is always
  // a new row: 2 in the draft case, 3 in the sent case.
  await upsertInvoice(aSendRequest(standalone(clients)));
  expect(await documentsOf(backend, clients.id)).toHaveLength(rows.length + 1);
});

test('a full phone saves each document once too', async () => {
  const { clients } = await aVisitToBill(backend);
  // With both writing and removing refused, the draft id can't depend on storage: the retry must
  // still find it, and the save after that must not.
  for (const write of ['set', 'remove'] as const) {
    vi.spyOn(storage, write).mockRejectedValue(new Error('disk full'));
    // Restoring here also happens when the test fails, so later tests get working storage back.
    onTestFinished(() => vi.mocked(storage[write]).mockRestore());
  }
  backend.faults.next(INSERT, 'lost-answer');
  await expect(upsertInvoice(aSendRequest(standalone(clients)))).rejects.toThrow(
    t('common.dbErrNoConnection'),
  );
  await upsertInvoice(aSendRequest(standalone(clients), hedging));
  expect(await documentsOf(backend, clients.id)).toMatchObject([{ total_amount: 75 }]);
  // If the id outlived the successful save because `remove` failed, this document would overwrite
  // the previous draft and only one would be left.
  await upsertInvoice(aSendRequest(standalone(clients)));
  expect(await documentsOf(backend, clients.id)).toHaveLength(2);
});

test("nothing is saved while a change of the visit can't be sent", async () => {
  const job = await phone.job();
  await queueJobChange({ id: job.id, patch: { notes: 'Gate code 12' } });
  // The fault repeats without end, so no retry can deliver the queued note. `upsertInvoice` must
  // then stop at `sendWaitingTaps`, before it stores a document.
  backend.faults.next(JOB_WRITE, 'cut', { times: Infinity });
  await expect(upsertInvoice(aSendRequest(job))).rejects.toThrow(t('common.connectionRetry'));
  expect(backend.faults.requests(INSERT)).toEqual([]);
});

describe('a saved document', () => {
  // The edit starts from the row as it is stored now, so no other person's change gets in its way.
  // It raises the total from 60 to 75, which tells a completed save from a refused one.
  const edit = async ({ jobId, now }: Awaited<ReturnType<typeof anOwedInvoice>>) =>
    upsertInvoice(aSendRequest({ id: jobId }, { ...hedging, loaded: await now() }));

  // A failed payment reopens the invoice on saving: as sent if it has a `last_sent_at`, otherwise
  // as a draft. In the last case the missing token is made during the save.
  test.each([
    [{ status: 'sent' }, 'sent'],
    [{ status: 'failed', last_sent_at: NOW }, 'sent'],
    [{ status: 'failed' }, 'draft'],
    [{ status: 'draft', share_token: null }, 'draft'],
  ] as const)('%j is saved as %s, with its number and a token', async (fields, status) => {
    const owed = await anOwedInvoice(backend, fields);
    const before = await owed.now();
    const { shareToken } = await edit(owed);
    expect(await owed.now()).toMatchObject({
      status,
      total_amount: 75,
      invoice_number: before.invoice_number,
      share_token: before.share_token ?? shareToken,
    });
  });

  // These documents are closed before the save begins, so `saveOver` refuses them right after its
  // first read. The total of 60 shows that no item was written.
  test.each([
    [{ status: 'processing' }, 'invoiceWizard.invoiceCurrentlyProcessing'],
    [{ status: 'paid' }, 'invoiceWizard.justPaidOrCancelled'],
    [{ status: 'void' }, 'invoiceWizard.justPaidOrCancelled'],
    [{ type: 'quote', accepted_at: NOW }, 'quoteExpiry.acceptedWhileEditing'],
  ] as const)('%j is not changed', async (fields, words) => {
    const owed = await anOwedInvoice(backend, fields);
    await expect(edit(owed)).rejects.toThrow(t(words));
    expect(await owed.now()).toMatchObject({ total_amount: 60 });
  });

  test.each([
    ['invoice', "status = 'void'", 'invoiceWizard.justPaidOrCancelled'],
    ['quote', 'accepted_at = now()', 'quoteExpiry.acceptedWhileEditing'],
  ] as const)('is not changed when the %s gets %s during the save', async (type, change, words) => {
    const owed = await anOwedInvoice(backend, { type });
    // The stalled update has already passed the status check at the start of `saveOver`. So the
    // change below can only be noticed by the write itself.
    const held = backend.faults.next(UPDATE, 'stall');
    const saving = edit(owed);
    // Without this wait the SQL could run before that first check, and the test would only repeat
    // the cases above.
    await vi.waitUntil(() => backend.faults.requests(UPDATE).length);
    await sql(`update invoices set ${change} where id = $1`, owed.invoiceId);
    held.release();
    await expect(saving).rejects.toThrow(t(words));
    expect(await owed.now()).toMatchObject({ total_amount: 60 });
  });
});
