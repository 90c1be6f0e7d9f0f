/*
 * Checks the invoice list by its pills, whose counts and sums must follow each payment, undo, void
 * and new invoice. The beforeEach hook seeds the business in `fay`; most tests then load the list
 * with invoicesOf, open a row's sheet and answer its questions with choose. The sums are worked
 * out from the seed: Abe's 120, Bea's 90 and Cat's 75 are owed, and Fin has visits of 70 and 50 to
 * invoice. Where the screen alone could mislead, the database, the card service or the outbox is
 * asked as well.
 */
import { beforeEach, expect, test } from 'vitest';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { paymentsBusiness, type PaymentsBusiness } from './support/paymentsBusiness.ts';
import { button, drag, enter, sees, sheet, touch } from './support/fingers.ts';
import { tab } from './support/home.ts';
import { EMAIL, finish, invoiceWizard, sendBy } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();
let fay: PaymentsBusiness;

beforeEach(async () => {
  fay = await paymentsBusiness(demo);
});

const row = (phone: Phone, client: string) => button(phone, new RegExp(`^${client}, `));

const rows = (phone: Phone) => button(phone, /^(Abe|Bea|Cat|Dan|Eve|Fin|Gil), /);

/**
 * Gives back a polling expectation, to which the caller adds the matcher and the await. The
 * clients' names have three letters, so cutting each label there leaves the names in page order,
 * such as "Abe Bea Cat".
 */
const listed = (phone: Phone) =>
  expect.poll(() => rows(phone).evaluateAll((all) => all.map((one) => one.ariaLabel!.slice(0, 3)).join(' ')));

/** Such as "Owed (3) $285". */
const showsPill = (phone: Phone, pill: string) => button(phone, pill).waitFor();

async function invoicesOf(member: 'Fay' | 'Oli'): Promise<Phone> {
  const phone = await fay.phoneOf(member);
  await fromMenu(phone, /^Invoices/);
  // Abe's invoice comes from the backend, so this wait would not end on a phone without a network.
  await row(phone, 'Abe').waitFor();
  return phone;
}

/** Taps through the sheets and questions that follow each other. */
async function choose(phone: Phone, ...entries: (string | RegExp)[]): Promise<void> {
  // One after the other, as each button may appear only once the tap before it has been handled.
  for (const entry of entries) await button(sheet(phone), entry).tap();
}

/**
 * A payment that can't be taken back by hand answers a hold with another text, which the caller
 * passes as untilShown.
 */
async function hold(phone: Phone, client: string, untilShown = 'Update Payment Status'): Promise<void> {
  const finger = await touch(phone, row(phone, client));
  await sees(phone, untilShown);
  await finger.lift();
}

/**
 * The invoice must exist: with no row found, reading its status throws.
 */
const statusOf = async (number: number) =>
  (
    await fay.query<{ status: string }>(
      'select status from invoices where user_id = $1 and invoice_number = $2',
      number,
    )
  )[0]!.status;

test('without a network the finished visits on the phone are listed, until the list can be loaded', async () => {
  const phone = await fay.phoneOf('Fay');
  // Waits until the phone has loaded its two visits, as these are what it can list once the
  // network is gone.
  await tab(phone, /\(2\)$/).waitFor();
  await phone.setOnline(false);
  await fromMenu(phone, /^Invoices/);
  await sees(phone, 'Showing locally saved jobs');
  await expect.poll(() => row(phone, 'Fin').count()).toBe(2);
  await showsPill(phone, 'Owed');

  await phone.setOnline(true);
  await showsPill(phone, 'Owed (3) $285');
  expect(await phone.getByText('Showing locally saved jobs').count()).toBe(0);
});

test('the owner sees the sums and finds an invoice by its number; office without the right sees no sums', async () => {
  const phone = await invoicesOf('Fay');
  // 70 + 50 = 120 to invoice, and 120 + 90 + 75 = 285 owed.
  for (const pill of ['To Invoice (2) $120', 'Owed (3) $285', 'Paid (3) $370']) await showsPill(phone, pill);
  await sees(phone, '· $170 this year');
  await sees(phone, 'Review 2 first');

  await enter(phone.getByLabel('Search name, service or invoice #'), 'INV-2003');
  await showsPill(phone, 'Owed (1) $75');
  await listed(phone).toBe('Cat');
  await button(phone, 'Clear search').tap();
  await showsPill(phone, 'Owed (3) $285');

  const olis = await invoicesOf('Oli');
  for (const pill of ['To Invoice (2)', 'Owed (3)', 'Paid (3)']) await showsPill(olis, pill);
  expect(await olis.getByText(/this year|Review 2 first/).count()).toBe(0);
  expect(await tab(olis, /^Payments/).count()).toBe(0);
  await row(olis, 'Abe').tap();
  // Once this button is there the sheet is open, so the missing "Get Paid" below is not just a
  // sheet that has yet to appear.
  await button(olis, 'Mark Paid').waitFor();
  expect(await button(olis, /^Get Paid/).count()).toBe(0);
});

test('a charge whose answer is lost is told as paid, and a second phone makes no second one', async () => {
  // Both lists are loaded before the first charge, which leaves the second phone with Abe's
  // invoice still owed.
  const [phone, second] = await Promise.all([invoicesOf('Fay'), invoicesOf('Fay')]);
  async function chargeAbe(on: Phone): Promise<void> {
    await row(on, 'Abe').tap();
    await choose(on, /^Get Paid/, /^Charge AutoPay/, 'Charge');
  }

  demo.backend.faults.next({ method: 'POST', path: '/functions/v1/stripe-charge-client' }, 'lost-answer');
  await chargeAbe(phone);
  await sees(phone, 'Payment successful.');
  await showsPill(phone, 'Owed (2) $165');
  await chargeAbe(second);
  await sees(second, 'Already paid.');
  // The amount is in cents, so 12,000 is Abe's $120. Matching against a list of one also fails if
  // a second payment was made.
  expect(demo.backend.regions.AU.cards.payments()).toMatchObject([{ amount: 12_000 }]);

  await drag(phone, row(phone, 'Cat'), 180);
  await showsPill(phone, 'Owed (1) $90');
  // After a reload the sums can't come from the page's memory. Owed is 285 - 120 - 75 = 90, and
  // paid is 370 + 120 + 75 = 565.
  await phone.reload();
  await fromMenu(phone, /^Invoices/);
  await showsPill(phone, 'Owed (1) $90');
  await showsPill(phone, 'Paid (5) $565');
});

test('a payment by hand is taken back, also while jobs can’t be written, and one by card is not', async () => {
  const phone = await invoicesOf('Fay');
  // Each write to the jobs fails until release is called. The invoice must still go back to
  // "sent", and Dan's 60 raises what is owed from 285 to 345.
  const outage = demo.backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, 'cut', {
    times: Infinity,
  });
  await hold(phone, 'Dan');
  await choose(phone, 'Owed', 'Undo payment');
  await showsPill(phone, 'Owed (4) $345');
  expect(await statusOf(2004)).toBe('sent');

  outage.release();
  await hold(phone, 'Dan');
  await choose(phone, 'Paid');
  await showsPill(phone, 'Paid (3) $370');

  // Eve paid by card, so holding her row brings a notice in place of the status sheet, and the
  // invoice stays paid.
  await hold(phone, 'Eve', 'Paid through Stripe');
  await choose(phone, 'OK');
  expect(await statusOf(2005)).toBe('paid');
});

test('an invoice is texted again once, and voiding it returns its visit to the work to invoice', async () => {
  const phone = await invoicesOf('Fay');
  await row(phone, 'Bea').tap();
  await choose(phone, 'Send again', 'SMS');
  await sees(phone, "Invoice texted to your client from Tavrel's number.");
  expect(demo.backend.regions.AU.outbox.list()).toMatchObject([{ kind: 'sms' }]);

  await row(phone, 'Bea').tap();
  await choose(phone, 'Void Invoice');
  // The sheet and the question share the button "Void Invoice". Without this wait the second tap
  // could land on the first sheet again.
  await sees(phone, 'Void this invoice and return the job to To Invoice?');
  await choose(phone, 'Void Invoice');
  // Bea's 90 joins the 120 already waiting.
  await showsPill(phone, 'To Invoice (3) $210');
});

test('a new invoice offers the coming visit, then the last one, and bills the one that is taken', async () => {
  const phone = await invoicesOf('Fay');
  const wizard = invoiceWizard(phone);
  await button(phone, 'New Invoice').tap();
  await sheet(phone).getByText('Fin', { exact: true }).tap();
  // Fin's coming visit costs 40 and the last finished one 70. Billing the 70 leaves 50 to invoice
  // and brings what is owed to 285 + 70 = 355.
  await sees(wizard, /\$40/);
  await button(wizard, 'Not this one').tap();
  await sees(wizard, /\$70/);
  await button(wizard, /Use it$/).tap();
  await sendBy(phone, EMAIL);
  await finish(phone, 'Invoice Sent!');
  await showsPill(phone, 'To Invoice (1) $50');
  await showsPill(phone, 'Owed (4) $355');
});

test('an invoice without a visit is edited and sent again as the same invoice', async () => {
  const phone = await invoicesOf('Fay');
  const catsInvoices = () =>
    fay.query(
      'select invoice_number, total_amount from invoices where user_id = $1 and client_id = $2',
      fay.clientId('Cat'),
    );
  await row(phone, 'Cat').tap();
  await choose(phone, 'Edit & Resend');
  await sees(invoiceWizard(phone), 'Mulch');
  await sendBy(phone, EMAIL);
  await finish(phone, /sent/i);
  // The total is compared as text, since that is how the query returns it. One row with the old
  // number shows that no second invoice was made.
  expect(await catsInvoices()).toMatchObject([{ invoice_number: 2003, total_amount: '75.00' }]);
  await showsPill(phone, 'Owed (3) $285');
});
