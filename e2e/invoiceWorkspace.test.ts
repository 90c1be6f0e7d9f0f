/*
 * Drives the invoice list in a browser phone against a demo backend, then checks what the screen
 * says and what the database holds. The beforeEach hook puts a newly built business in `sam`, and
 * the helpers read it when called, so they work only once the hook has run. Tests reach the list
 * from the menu or the day's run, act on a row by tap, hold or swipe, and wait for the counts to
 * change before going on. Those counts and sums rest on the seeded data, so a change to the seed
 * shifts the expected numbers.
 */
import { randomUUID } from 'node:crypto';
import type { Locator } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { fromMenu, openClient } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, drag, enter, sees, sheet, touch } from './support/fingers.ts';
import { card, untilRunShown, stepDays, tab } from './support/home.ts';
import { EMAIL, finish, invoiceWizard, sendBy, sendButton, takeCards } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();
let sam: UsualBusiness;

// To invoice: Kim's 70 of today and Abe's 50 of last week. Owed: Fay's two invoices without a visit, 80 and 100.
beforeEach(async () => {
  sam = await usualBusiness(demo);
  await takeCards(sam);
  // Completed and without an invoice, this visit is the second of the two that openInvoices waits
  // for.
  await sam.add('jobs', [
    {
      user_id: sam.ids.Sam,
      client_id: sam.clientId('Abe'),
      service_type: 'Hedging',
      price: 50,
      scheduled_date: sam.days.date(-7),
      status: 'completed',
    },
  ]);
});

/**
 * Hidden matches are dropped, so a count of 0 means that no such row is on show, not that none is
 * in the page.
 */
const row = (phone: Phone, name: RegExp): Locator => button(phone, name).filter({ visible: true });
const search = (phone: Phone) => phone.getByPlaceholder('Search name, service or invoice #');
/**
 * Fay has two owed rows, so the name alone would match both and a tap on it would fail as
 * ambiguous.
 */
const FAYS_80 = /^Fay.*\$80/;

/**
 * Waiting for the count of 2 shows that the list has loaded. A test that changes the number of
 * finished visits beforehand can't open the list this way.
 */
async function openInvoices(member: 'Sam' | 'Ana'): Promise<Phone> {
  const phone = await sam.phoneOf(member);
  await fromMenu(phone, /^Invoices/);
  await sees(phone, 'To Invoice (2)');
  return phone;
}

/** A row is touched at its amount, as its name leads to the client. */
const amountOf = (phone: Phone, name: RegExp) => row(phone, name).getByText(/^\$\d/);

const tapRow = (phone: Phone, name: RegExp) => amountOf(phone, name).tap();

/**
 * The finger stays down until the sheet is there, so no hold time has to be guessed.
 */
async function holdRow(phone: Phone, name: RegExp): Promise<void> {
  const finger = await touch(phone, amountOf(phone, name));
  await sees(phone, 'Update Payment Status');
  await finger.lift();
}

/**
 * Only the value of $2 is passed, as sam.query itself supplies the user id for $1. Ordered by
 * number, the 80 invoice (1041) comes first and the 100 one (1042) second; a third entry would
 * mean that an edit had made a new invoice.
 */
const faysInvoices = async () =>
  (
    await sam.query<{ status: string }>(
      `select status from invoices where user_id = $1 and client_id = $2 order by invoice_number`,
      sam.clientId('Fay'),
    )
  ).map(({ status }) => status);

test('an invoice without a visit is swiped to paid, owed again, edited and voided, and stays one invoice', async () => {
  const phone = await openInvoices('Sam');
  await sees(phone, 'Owed (2)');
  await sees(phone, '$180');
  await sees(phone, 'Review 2 first');
  // The search narrows the counts too and stays on for the rest of the test. That is why the list
  // ends at "Owed (0)" while the 100 invoice is still owed.
  await enter(search(phone), 'INV-1041');
  await sees(phone, 'Owed (1)');

  await drag(phone, row(phone, FAYS_80), 110);
  await sees(phone, 'Paid (1)');
  await sees(phone, /\$80 this year/);
  expect(await faysInvoices()).toEqual(['paid', 'sent']);

  await holdRow(phone, FAYS_80);
  await button(sheet(phone), 'Owed').tap();
  await button(phone, 'Undo payment').tap();
  await sees(phone, 'Owed (1)');

  // A swipe to the left opens the wizard on the same invoice, where the swipe to the right marked
  // it paid.
  await drag(phone, row(phone, FAYS_80), -110);
  await sendButton(phone).waitFor();
  await sendBy(phone, EMAIL);
  await finish(phone, /Sent!/);
  expect(await faysInvoices()).toEqual(['sent', 'sent']);

  await tapRow(phone, FAYS_80);
  await button(phone, 'Send again').tap();
  await button(sheet(phone), 'Share link').waitFor();
  await button(sheet(phone), 'Cancel').tap();

  await tapRow(phone, FAYS_80);
  await button(phone, 'Void Invoice').tap();
  // The row's sheet and the question after it both have a "Void Invoice" button. Waiting for the
  // heading makes sure that the next tap answers the question.
  await sheet(phone).getByRole('heading', { name: 'Void Invoice' }).waitFor();
  await button(sheet(phone), 'Void Invoice').tap();
  await sees(phone, 'Owed (0)');
  expect(await faysInvoices()).toEqual(['void', 'sent']);
});

test('a charge whose answer is lost is told as made, and a phone with the old list charges nothing', async () => {
  const card = { brand: 'card', platform_customer_id: 'cus_fay', platform_payment_method_id: 'pm_fay' };
  await sam.add('payment_authorities', [
    { merchant_id: sam.ids.Sam, client_id: sam.clientId('Fay'), ...card },
  ]);
  // Both lists are loaded before any charge, so the second phone still shows the 80 as owed when
  // its turn comes.
  const [first, second] = [await openInvoices('Sam'), await openInvoices('Sam')];
  async function charge(phone: Phone): Promise<void> {
    await tapRow(phone, FAYS_80);
    await button(phone, 'Get Paid').tap();
    await button(phone, 'Charge AutoPay').tap();
    await button(phone, 'Charge').tap();
  }

  // Set just before the charge, because it applies to the next matching request. The payment goes
  // through and only its answer is missing.
  demo.backend.faults.next({ method: 'POST', path: /stripe-charge-client/ }, 'lost-answer');
  await charge(first);
  await sees(first, /Payment successful\.|Already paid\./);
  await sees(first, 'Paid (1)');
  await charge(second);
  await sees(second, 'Already paid.');
  await sees(second, 'Paid (1)');
  // The paid row may stand in the list once, not both as owed and as paid. The card service must
  // likewise have a single payment after two attempts.
  expect(await row(second, FAYS_80).count()).toBe(1);
  expect(demo.backend.regions.AU.cards.payments()).toHaveLength(1);

  await first.getByRole('tab', { name: 'Payments' }).tap();
  await button(first, /^Fay/).first().waitFor();
  await first.getByText(/\$80/).filter({ visible: true }).last().tap();
  await button(first, 'Paid via Stripe').waitFor();
});

test('a new invoice offers the client’s next visit, then the finished one, and bills the one that is taken', async () => {
  const phone = await openInvoices('Sam');
  await button(phone, 'New Invoice').tap();
  await button(sheet(phone), /^Abe,/).waitFor();
  await button(sheet(phone), /^Abe,/).tap();
  // Verge is the coming visit and is offered first; turning it down brings up the finished
  // Hedging.
  await sees(invoiceWizard(phone), /Verge/);
  await button(phone, 'Not this one').tap();
  await button(phone, /Use it$/).tap();
  await sendButton(phone).waitFor();
  await sendBy(phone, EMAIL);
  await finish(phone, /Sent!/);
  await sees(phone, 'To Invoice (1)');
  await sees(phone, 'Owed (3)');
  // Fay's invoices have no visit, so the one job with an invoice id must be the Hedging just
  // billed.
  expect(
    await sam.query(`select service_type from jobs where user_id = $1 and invoice_id is not null`),
  ).toEqual([{ service_type: 'Hedging' }]);
});

test('tomorrow’s visit is invoiced today, is owed from then on, and is done tomorrow', async () => {
  const omar = sam.clientId('Omar');
  // There is no filter on a single visit, so this moves whatever jobs Omar has to tomorrow.
  await sam.query(
    `update jobs set scheduled_date = $3 where user_id = $1 and client_id = $2`,
    omar,
    sam.days.date(1),
  );
  const phone = await openInvoices('Sam');
  await button(phone, 'New Invoice').tap();
  await button(sheet(phone), /^Omar,/).tap();
  await button(phone, /Use it$/).tap();
  await sendBy(phone, EMAIL);
  await finish(phone, /Sent!/);
  // The two invoices of Fay and this one make 3, although Omar's visit is not done yet.
  await sees(phone, 'Owed (3)');
  await row(phone, /^Omar/).waitFor();

  await phone.goBack();
  await untilRunShown(phone);
  await stepDays(phone, 1);
  await card(phone, 'Omar').waitFor();
  await button(card(phone, 'Omar'), 'DONE').tap();
  const visit = () =>
    sam.query(`select status, payment_status from jobs where user_id = $1 and client_id = $2`, omar);
  // Polled, since the write may reach the database after the tap returns. The visit must stay
  // "invoiced" when it is completed, or it would be up for billing a second time.
  await expect.poll(visit).toEqual([{ status: 'completed', payment_status: 'invoiced' }]);
});

test('without signal the finished visits of the phone’s copy are listed, and none is taken for paid', async () => {
  const phone = await sam.phoneOf('Sam');
  // Nora's card shows that the day's visits have reached the phone. If the signal went before
  // that, there would be no copy to list.
  await card(phone, 'Nora').waitFor();
  await phone.setOnline(false);
  await fromMenu(phone, /^Invoices/);
  await sees(phone, /Showing locally saved jobs/);
  await drag(phone, row(phone, /^Kim/), 110);
  await sees(phone, 'Sync Error');
  await button(sheet(phone), 'OK').tap();
  // The swipe that failed must leave no trace of "paid" on the row, in its label or its text.
  expect(await row(phone, /^Kim/).ariaSnapshot()).not.toMatch(/paid/i);
  await button(phone, 'New Invoice').tap();
  await sees(phone, /New Invoice needs a connection/);

  await phone.setOnline(true);
  await sees(phone, 'To Invoice (2)');
});

test('the office without finances sees counts, but no sums, payments or batch', async () => {
  const phone = await openInvoices('Ana');
  // openInvoices has already waited for the counts, so these checks look at a loaded list. That
  // matters because count() does not wait, and would also give 0 on an empty page.
  expect(await phone.getByRole('tab').filter({ visible: true }).allInnerTexts()).toEqual(['Invoices']);
  expect(
    await phone
      .getByText(/\$180|Review 2 first/)
      .filter({ visible: true })
      .count(),
  ).toBe(0);
});

test('the run’s "Mark Unpaid", the bell and a client’s invoice lead to what they name', async () => {
  // Chosen here because the visit below has to point to the same invoice.
  const invoice_id = randomUUID();
  const { Sam } = sam.ids;
  const paid = { status: 'paid', paid_at: new Date().toISOString(), total_amount: 50 } as const;
  await sam.add('invoices', [
    { id: invoice_id, user_id: Sam, client_id: sam.clientId('Pia'), invoice_number: 1043, ...paid },
  ]);
  await sam.query(
    `update jobs set status = 'completed', completed_at = now(), payment_status = 'paid', invoice_id = $3
     where user_id = $1 and client_id = $2`,
    sam.clientId('Pia'),
    invoice_id,
  );
  const phone = await sam.phoneOf('Sam');
  await untilRunShown(phone);
  await tab(phone, /^Completed/).tap();
  await card(phone, 'Pia').getByText('Paid').last().tap();
  await button(phone, 'Mark Unpaid').tap();
  // The list opens with Pia in the search, which hides the visits of Kim and Abe, hence 0. Undoing
  // the payment then makes it 1.
  await sees(phone, 'To Invoice (0)');
  expect(await search(phone).inputValue()).toBe('Pia');
  await sees(phone, /^Weekly avg/); // it comes late, and moves the rows
  await tapRow(phone, /^Pia/);
  await button(phone, 'Mark Unpaid').tap();
  await button(phone, 'Undo payment').tap();
  await sees(phone, 'To Invoice (1)');

  await button(phone, /^Alerts/).tap();
  await button(sheet(phone), /jobs? to invoice/).tap();
  // Kim, Abe and Pia make 3, so the bell has dropped the search for Pia. Fay's row is out of sight
  // because the bell leads to the work to invoice, not to what is owed.
  await sees(phone, 'To Invoice (3)');
  expect(await row(phone, FAYS_80).count()).toBe(0);

  await openClient(phone, 'Fay');
  await phone.getByRole('tab', { name: 'Invoices' }).filter({ visible: true }).tap();
  await phone.getByText(/1042/).filter({ visible: true }).tap();
  await sees(sheet(phone), /INV-1042/);
});
