/*
 * Tests the web page that a client opens with a share token, by HTTP calls to a running backend. A
 * test makes its invoice or quote with `opened`, which reads the page once and ties the later
 * calls to that token and version. It then changes rows behind the page's back, finishes a card
 * page or holds a request, and checks what the page answers next. Photo tests store files as the
 * owner and compare which of them the page links to.
 */
import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { runServerJob } from '../../../tests/support/billing.ts';
import { setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableInvoice } from '../../../tests/support/mail.ts';
import { people } from '../../../tests/support/people.ts';
import { addRental } from '../../../tests/support/properties.ts';
import { aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';

const backend = freshBackend();
withCardAccount(backend);

/**
 * Sends no sign-in, so the token in the body is all that the function has to go by. The body of
 * the answer is returned whatever the HTTP status is, which lets tests compare refusals in the
 * same way as successes.
 */
async function ask(request: object) {
  const body = JSON.stringify(request);
  return (
    await fetch(`${backend.regions.AU.url}/functions/v1/invoice-page`, { method: 'POST', body })
  ).json();
}

/**
 * The version is taken here, once. `accept` goes on sending it after a test has changed the row,
 * just as a page would that the client opened earlier. Call `read` for the current state.
 */
async function opened(fields: Partial<Row<'invoices'>> = {}) {
  const bill = await aMailableInvoice(backend, fields);
  const token = bill.invoice.share_token;
  const read = () => ask({ action: 'read', token });
  const { version } = await read();
  return {
    ...bill,
    read,
    accept: () => ask({ action: 'accept', token, version }),
    pay: () => ask({ action: 'pay', token }),
  };
}

/** Moves the business to a zone whose day isn't UTC's, and doesn't end during the test. */
async function businessToday() {
  // The sign in `Etc/GMT+12` is reversed: the zone is 12 hours behind UTC. At 10:59 UTC it is
  // 22:59 there on the day before, so at least an hour of that day is left. From 11:00 UTC on,
  // Kiritimati, 14 hours ahead, is at 01:00 of the next day or later.
  const tzid = new Date().getUTCHours() < 11 ? 'Etc/GMT+12' : 'Pacific/Kiritimati';
  await setBusiness(backend, { tzid });
  return Temporal.Now.plainDateISO(tzid);
}

// Postgres text can't hold the NUL character in the last token, yet the answer must be the same as
// for an unknown token and not a failure.
test.each(['', 'unknown', '*', 'x\0'])('the token %j opens nothing', async (token) => {
  await aMailableInvoice(backend, { share_token: token === '' ? '' : null });
  expect(await ask({ action: 'read', token })).toEqual({ success: false, code: 'not_found' });
});

test('the page leads to all invoices only for clients whose address the business has', async () => {
  const { invoice, read } = await opened();
  expect(await read()).toMatchObject({ hasPortal: true });
  // The e-mail is a single space and not null, so this also checks that a blank address counts as
  // none.
  const sql = `update clients set email = ' ', invoice_email = null, cc_email = null where id = $1`;
  await backend.regions.AU.db.query(sql, [invoice.client_id]);
  expect(await read()).toMatchObject({ hasPortal: false });
});

test('an invoice keeps the reference of its last sending when its client has another one', async () => {
  const { invoice, read, mails } = await opened({ status: 'draft' });
  const send = () => callFunction(backend, 'owner', 'send-invoice-email', { invoiceId: invoice.id });
  const referTo = (reference: string) =>
    backend.regions.AU.db.query('update clients set ndis_number = $2 where id = $1', [
      invoice.client_id,
      reference,
    ]);
  // Gives undefined when the document has no such fact.
  const shown = async () => {
    const { document } = await read();
    return document.facts.find(({ label }: { label: string }) => label === 'Your reference')?.value;
  };

  await send();
  await referTo('PO 1'); // The first mail had no reference.
  // With no reference in the last mail, the page falls back on the client's current one.
  expect(await shown()).toBe('PO 1');
  await send();
  await referTo('PO 2');
  // The second mail went out with PO 1, so the change to PO 2 must stay out of sight until the
  // next sending.
  expect(await shown()).toBe('PO 1');
  await send();
  // The newest mail comes first in the list.
  expect(mails()[0]!.body).toContain('Your reference: PO 2');
  expect(await shown()).toBe('PO 2');
});

test('a quote names the house that it is for, unless it is the client’s own address', async () => {
  const { invoice, read } = await opened({ type: 'quote' });
  const isNamed = async () => {
    const { document } = await read();
    return document.facts.some(({ label }: { label: string }) => label === 'Work at');
  };
  const property = await addRental(backend, { client_id: invoice.client_id! });
  // That the client has a property isn't enough. The quote itself must point to it through
  // `quote_meta`.
  expect(await isNamed()).toBe(false);
  const meta = { property_id: property.id };
  await backend.regions.AU.db.query('update invoices set quote_meta = $2 where id = $1', [invoice.id, meta]);
  expect(await isNamed()).toBe(true);
});

test("a quote is accepted through its last day in the business's zone, once", async () => {
  const today = await businessToday();
  // Both zones are needed to catch a check against the UTC day. When the business is a day behind,
  // such a check would refuse the quote that ends today. When it is a day ahead, yesterday there
  // is still today in UTC, and the expired quote would pass.
  const expired = await opened({ type: 'quote', valid_until: today.subtract({ days: 1 }).toString() });
  expect(await expired.accept()).toEqual({ success: false, code: 'quote_expired' });

  const quote = await opened({ type: 'quote', valid_until: today.toString() });
  // Both taps get a success, whichever writes first. The other one either finds `accepted_at` set
  // already or matches no row with its old `updated_at`, reads again and finds it then.
  expect(await Promise.all([quote.accept(), quote.accept()])).toEqual([{ success: true }, { success: true }]);
  const { accepted_at } = await quote.now();
  expect(accepted_at).not.toBeNull();
  await quote.accept();
  // The later tap must not move the time of acceptance. The status stays `sent`, since acceptance
  // is kept in `accepted_at` alone.
  expect(await quote.now()).toMatchObject({ status: 'sent', accepted_at });
});

test('the owner is told once that a quote was accepted, and again after they took that back', async () => {
  await setBusiness(backend, { push_token: 'ExponentPushToken[olive]' });
  const quote = await opened({ type: 'quote' });
  const notices = () => {
    const sent = backend.regions.AU.outbox.list().filter(({ kind }) => kind === 'push');
    // The number in the body keeps notices about other quotes out of the count.
    return sent.filter(({ body }) => body === `Quote #${quote.invoice.invoice_number}`);
  };
  // Only the call whose update returns a row tells the owner, so two taps at once and a third one
  // later add up to one notice.
  await Promise.all([quote.accept(), quote.accept()]);
  await quote.accept();
  const subject = `${quote.client.name} accepted your quote`;
  expect(notices()).toMatchObject([{ subject, data: { screen: 'Quotes' } }]);
  // With the time cleared, the next tap writes the row again and so sends a second notice. It
  // still sends the first version, so this also needs a fingerprint that is the same as before the
  // first acceptance.
  await quote.change('accepted_at = null');
  await quote.accept();
  expect(notices()).toHaveLength(2);
});

test('a season is accepted through the day of its first visit', async () => {
  const today = await businessToday();
  // The terms agree with each other: 4 visits at 5000 cents make 20,000 cents, due in one payment.
  // The billing date is the first of the month after the start. A start on 31 January gives 28 or
  // 29 February when a month is added, and then 1 February.
  const offerFrom = (start: Temporal.PlainDate) => {
    const quote_meta = {
      type: 'seasonal',
      service_type: 'Mowing',
      frequency: 'Weekly',
      total_visits: 4,
      visit_price_cents: 5000,
      start_date: start.toString(),
      billing_day: 1,
      monthly_amount_cents: 20_000,
      total_payments: 1,
      next_billing_date: start.add({ months: 1 }).with({ day: 1 }).toString(),
    };
    return opened({ type: 'quote', quote_meta });
  };
  expect(await (await offerFrom(today)).accept()).toEqual({ success: true });
  const late = await offerFrom(today.subtract({ days: 1 }));
  expect(await late.accept()).toEqual({ success: false, code: 'quote_expired' });
  // The refusal alone would leave the client without a next step, so the page's own text must
  // point to a new quote.
  expect((await late.read()).document.standing.text).toMatch(
    /^The first visit was to be on .* for a new quote\.$/,
  );
});

// Each change is a piece of SQL that is applied after the client has read the quote. The first
// three also make the version stale, but type and status are checked before it, hence
// `not_acceptable`.
test.each([
  ['an invoice', `type = 'invoice'`, 'not_acceptable'],
  ['a draft', `status = 'draft'`, 'not_acceptable'],
  ['a withdrawn quote', `status = 'void'`, 'not_acceptable'],
  ['a price that the client has not seen', 'total_amount = 420', 'quote_changed'],
])('%s is not accepted', async (_case, change, code) => {
  const quote = await opened({ type: 'quote' });
  await quote.change(change);
  expect(await quote.accept()).toEqual({ success: false, code });
  expect((await quote.now()).accepted_at).toBeNull();
});

test('a quote that is edited while it is being accepted stays open', async () => {
  const quote = await opened({ type: 'quote' });
  const write = { method: 'PATCH', path: '/rest/v1/invoices' };
  // Holds back the write of `accept`, which comes after its version check. The edit then falls
  // between check and write, where only the match on `updated_at` can notice it.
  const held = backend.faults.next(write, 'stall');
  const accepting = quote.accept();
  // Without this wait the edit could come before the version check, and the test would pass
  // without reaching the write.
  await expect.poll(() => backend.faults.requests(write), { timeout: 20_000 }).toHaveLength(1);
  await quote.change('total_amount = 420');
  held.release();
  // The held write matches no row, so the handler fetches the quote again and finds that the
  // version no longer fits.
  expect(await accepting).toEqual({ success: false, code: 'quote_changed' });
});

test("a client who is back from paying sees it paid before the processor's event comes", async () => {
  const { cards } = backend.regions.AU;
  // With the events held back, the page can learn of the payment only by asking the processor
  // while it is read.
  cards.events.hold(true);
  const bill = await opened();
  expect((await bill.read()).document.action).toBe('pay');
  const { url } = await bill.pay();
  // The last part of the address is the id of the card page.
  await cards.finishPage(url.split('/').at(-1), 'card');
  expect((await bill.read()).document).toMatchObject({ action: null, standing: { tone: 'good' } });
  expect(await bill.pay()).toMatchObject({ success: false, code: 'already_paid' });
});

test.each([
  ['paid a total that had just changed', 'total_amount = 80'],
  ['paid an invoice that had just been cancelled', `status = 'void'`],
])('a client who %s is told so, and is not asked to pay again', async (_case, change) => {
  const bill = await opened();
  const { url } = await bill.pay();
  // The card page was opened before this change, so the client still pays the $60.00 that it was
  // opened for.
  await bill.change(change);
  await backend.regions.AU.cards.finishPage(url.split('/').at(-1), 'card');
  expect((await bill.read()).document).toMatchObject({
    action: null,
    standing: { text: expect.stringContaining('$60.00 was received') },
  });
});

test('money that came for an earlier total is in sight until somebody has dealt with it, and its owner is told once', async () => {
  const bill = await opened();
  const { url } = await bill.pay();
  // From here on $60.00 has been asked for and $80.00 is due. The steps below mark the invoice
  // paid in different ways, reopening it in between, and check whether the $60.00 counts as part
  // of the price or as money too many.
  await bill.change('total_amount = 80');
  const { cards, db, outbox } = backend.regions.AU;
  await cards.finishPage(url.split('/').at(-1), 'card');
  const standing = async () => (await bill.read()).document.standing.text;
  // Calls the database function directly, without the edge function that `markPaid` goes through.
  // `more` adds named arguments to the call.
  const pay = (more = '') => db.query(`select mark_invoice_paid($1${more})`, [bill.invoice.id]);
  const owner = await backend.clientFor('owner');
  const reopen = () =>
    owner.from('invoices').update({ status: 'sent', paid_at: null }).eq('id', bill.invoice.id).throwOnError();
  // Reads as the signed-in owner, so the result is what the owner may see and not merely what is
  // stored.
  const onBell = async () => {
    const read = owner.from('notices').select('facts').eq('facts->>clientId', bill.invoice.client_id!);
    return (await read.throwOnError()).data;
  };
  const markPaid = () => callFunction(backend, 'owner', 'invoice-mark-paid', { invoiceId: bill.invoice.id });
  const PAID_TWICE = /^Paid on .* Another payment of \$60.00 was received as well\./;
  // This does more than look: it runs the job that sends waiting notices, so where it is called
  // matters.
  const mails = async () => {
    await runServerJob(backend, 'send-notices');
    return outbox.list().filter(({ body }) => body.includes(`INV-${bill.invoice.invoice_number}`));
  };

  // The client's partner paid in cash, and the owner marks that before they hear of the other payment.
  await markPaid();
  expect(await standing()).toMatch(PAID_TWICE);
  expect(await mails()).toMatchObject([{ to: people.owner.email, subject: 'Check a payment of $60.00' }]);
  await reopen();
  // Once the owner knows of the other payment, they have taken it into account.
  await markPaid();
  expect(await standing()).toMatch(/^Paid on .* Thank you\.$/);
  await reopen();
  // Reopening doesn't lose the card payment: the page still names it, although the invoice counts
  // as unpaid again.
  expect(await standing()).toMatch(/^Your payment of \$60.00 was received/);
  // A deposit of the rest alone.
  await pay(', p_received_cents => 2000');
  // The $20.00 and the $60.00 together make the $80.00 that is due, so nothing is left over.
  expect(await standing()).toMatch(/^Paid on .* Thank you\.$/);
  await reopen();
  // A deposit of the new total.
  await pay();
  // No amount is given, so the full $80.00 counts as received this time, and the $60.00 is on top
  // of it.
  expect(await standing()).toMatch(PAID_TWICE);
  expect(await onBell()).toMatchObject([{ facts: { cents: 6000 } }]);
  // The newest payment is last in the list.
  const [payment] = cards.payments().slice(-1);
  await cards.refund(payment!.id);
  // The refund may take a moment to reach the invoice, so the page is asked until it shows it.
  await expect.poll(standing).toMatch(/^Paid on .* Thank you\.$/);
  expect(await onBell()).toEqual([]);
  // Still the one mail from the start: neither marking the invoice paid again nor the refund sent
  // another.
  expect(await mails()).toHaveLength(1);
});

test.each([{ status: 'draft' }, { status: 'void' }, { status: 'processing' }, { type: 'quote' }] as const)(
  '%o is not paid',
  async (fields) => {
    const bill = await opened(fields);
    // A quote may offer another action, so this rules out `pay` and doesn't expect null. The call
    // after it checks that paying is refused even when it is asked for without a button.
    expect((await bill.read()).document.action).not.toBe('pay');
    expect((await bill.pay()).success).toBe(false);
  },
);

test('the shared photos of the invoice and its visits are shown, and no others', async () => {
  const [bill, other] = [await opened(), await opened()];
  const { storage } = await backend.clientFor('owner');
  const moreWork = aJob({ bill_to_invoice_id: bill.invoice.id });
  // This job names both invoices. Its own `invoice_id` decides, so its photo must not appear on
  // the bill.
  const billedAlone = aJob({ bill_to_invoice_id: bill.invoice.id, invoice_id: other.invoice.id });
  const deleted = aJob({ bill_to_invoice_id: bill.invoice.id, archived: true });
  await backend.insert('jobs', [moreWork, billedAlone, deleted]);
  // The fields are spread last when the row is inserted, so `private` overrides the sharing that
  // the others get by default.
  for (const [name, fields] of Object.entries({
    visit: { job_id: bill.job.id },
    more: { job_id: moreWork.id },
    elsewhere: { job_id: billedAlone.id },
    deleted: { job_id: deleted.id },
    own: { invoice_id: bill.invoice.id },
    private: { job_id: bill.job.id, shared_with_client: false },
    foreign: { job_id: other.job.id },
  })) {
    const storage_path = `${people.owner.id}/${name}.jpg`;
    await storage.from('job-photos').upload(storage_path, name, { contentType: 'image/jpeg' });
    const { id } = people.owner;
    await backend.insert('job_photos', [
      { business_id: id, uploaded_by: id, storage_path, shared_with_client: true, ...fields },
    ]);
  }
  const photos: string[] = (await bill.read()).photos;
  // Each file contains its own name. Fetching the links therefore shows both that they work and
  // which photos they lead to, in order.
  expect(await Promise.all(photos.map(async (url) => (await fetch(url)).text()))).toEqual([
    'visit',
    'more',
    'own',
  ]);
});

/**
 * Takes the day as `created_at`, because a season's photos are divided among its bills by date.
 */
async function sharePhoto(job_id: string, name: string, day: string) {
  const { id } = people.owner;
  const storage_path = `${id}/${name}.jpg`;
  const { storage } = await backend.clientFor('owner');
  await storage.from('job-photos').upload(storage_path, name, { contentType: 'image/jpeg' });
  await backend.insert('job_photos', [
    { business_id: id, uploaded_by: id, storage_path, shared_with_client: true, job_id, created_at: day },
  ]);
}

/**
 * Takes the file name out of a signed link, whatever follows `.jpg`. A link without such a name
 * makes the test fail with an error.
 */
const namesOf = (photos: string[]) => photos.map((url) => /(\w+)\.jpg/.exec(url)![1]);

test('a season’s photos come with its next bill, and later ones with the last', async () => {
  const { client } = await opened();
  const plan = aSeasonalPlan({ client_id: client.id, total_payments: 2 });
  const visit = aJob({ client_id: client.id, seasonal_plan_id: plan.id });
  // The bills are dated 1 February and 1 March. The photo of 20 January comes before the first and
  // belongs to it, and that of 20 February waits for the second. No bill follows the photo of 20
  // March, so it joins the second, which is the last of two.
  const bills = ['2025-02-01', '2025-03-01'].map((created_at, index) =>
    anInvoice({
      client_id: client.id,
      seasonal_plan_id: plan.id,
      installment_number: index + 1,
      invoice_number: 5001 + index,
      share_token: `season-${index}`,
      created_at,
    }),
  );
  await backend.insert('seasonal_plans', [plan]);
  await backend.insert('jobs', [visit]);
  await backend.insert('invoices', bills);
  for (const [name, day] of Object.entries({
    january: '2025-01-20',
    february: '2025-02-20',
    march: '2025-03-20',
  }))
    await sharePhoto(visit.id, name, day);
  const shown = bills.map(async ({ share_token: token }) =>
    namesOf((await ask({ action: 'read', token })).photos),
  );
  expect(await Promise.all(shown)).toEqual([['january'], ['february', 'march']]);
});

test('photos of a prepaid visit are on the pack’s invoice, and those of a look at the site on the quote', async () => {
  const [pack, quote] = [await opened(), await opened({ type: 'quote' })];
  const user_id = people.owner.id;
  // The job doesn't name the pack's invoice. The way there leads from the job through its row in
  // `prepaid_uses` to the balance, and from that to the invoice.
  const used = aJob({ client_id: pack.client.id, payment_status: 'prepaid' });
  const look = aJob({ client_id: quote.client.id, quote_visit_id: quote.invoice.id, price: 0 });
  await backend.insert('jobs', [used, look]);
  // The id is made here because the row in `prepaid_uses` below has to name the same balance.
  const balance_id = crypto.randomUUID();
  await backend.insert('prepaid_balances', [
    {
      id: balance_id,
      user_id,
      client_id: pack.client.id,
      invoice_id: pack.invoice.id,
      total_visits: 5,
      used_visits: 1,
    },
  ]);
  await backend.insert('prepaid_uses', [{ user_id, job_id: used.id, balance_id, visit_num: 1 }]);
  await sharePhoto(used.id, 'used', '2025-01-20');
  await sharePhoto(look.id, 'look', '2025-01-20');
  expect([await pack.read(), await quote.read()].map(({ photos }) => namesOf(photos))).toEqual([
    ['used'],
    ['look'],
  ]);
});
