/*
 * Checks the Invoices and Quotes lists of a business that takes card payments, on the owner's
 * phone. Before each test the business is built anew and a phone is opened, and both are kept in
 * variables that the helpers share. Several tests make the backend fail in a chosen way, such as a
 * refused request, a lost answer or a cut connection, and then compare what the screen says with
 * what the database or the card service really holds.
 */
import { beforeEach, expect, test } from 'vitest';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { paymentsBusiness, type PaymentsBusiness } from './support/paymentsBusiness.ts';
import { button, drag, enter, sees, sheet } from './support/fingers.ts';
import { EMAIL, finish, invoiceWizard, sendBy } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();
let fay: PaymentsBusiness;
let phone: Phone;

beforeEach(async () => {
  fay = await paymentsBusiness(demo);
  phone = await fay.phoneOf('Fay');
});

async function openPayments(): Promise<void> {
  await fromMenu(phone, /^Invoices/);
  await phone.getByRole('tab', { name: /^Payments/ }).tap();
}

test('received payments stand under their days, and lead to their work or their invoice', async () => {
  await openPayments();
  await button(phone, /^Gil/).waitFor();
  await sees(phone, '$412.50 available now'); // its card pushes the list down
  const receipts = phone.getByRole('button', { name: /^(Dan|Eve|Gil) / });
  const days = phone.getByRole('heading', { name: /^\d+ \w+ \d{4}$/ });
  // Headings show the day without a leading zero, while the date string has one: "2025-03-05"
  // gives "05", then 5, and the pattern looks for "5 " at the start.
  const dayOf = (day: number) => new RegExp(`^${Number(fay.days.date(day).slice(8))} `);
  // The combined locator returns headings and payments in page order, so this one list proves
  // which payment stands under which day.
  expect(await receipts.or(days).allInnerTexts()).toEqual(
    [
      dayOf(0),
      /^Eve\s+\$110\.00\s+Invoice #2005/,
      /^Dan\s+\$60\.00/,
      dayOf(-400),
      /^Gil\s+\$200\.00\s+Mowing/,
    ].map((text) => expect.stringMatching(text)),
  );

  await button(phone, /^Gil/).tap();
  await sees(sheet(phone), 'This payment was recorded on the job without an invoice.');
  await button(sheet(phone), 'Close').tap();
  await button(phone, /^Eve/).tap();
  await button(sheet(phone), /^Download PDF/).waitFor();
});

test('payments keep the business’s currency when the invoices can’t be loaded', async () => {
  // Fails without end, so that no retry by the app can fetch the invoices and the currency with
  // them.
  demo.backend.faults.next(
    { path: /get_invoice_history_page/, method: 'POST' },
    { status: 400 },
    { times: Infinity },
  );
  // Replaces the phone from beforeEach, and openPayments then works on this one.
  phone = await demo.phoneOf('owner.uk');
  await openPayments();
  await sees(phone, /^£\d+\.\d\d$/);
});

test('a payout whose answer is lost is not called failed, and trying again pays nothing more', async () => {
  const payouts = () => demo.backend.regions.AU.cards.accounts.payouts(fay.cardAccount);
  async function payOut(): Promise<void> {
    await button(phone, 'Pay out now').tap();
    for (const question of [/^It goes to Visa/, /^This phone has no screen lock/]) {
      await sees(sheet(phone), question);
      await button(sheet(phone), 'Pay out').tap();
    }
  }
  await openPayments();
  await sees(phone, '$412.50 available now');

  // The payout is made, but the phone never hears of it. The card service therefore already counts
  // one payout while the screen is unsure.
  demo.backend.faults.next({ path: /instant-payout\/create/, method: 'POST' }, 'lost-answer');
  await payOut();
  await sees(phone, /^We couldn't confirm the payout/);
  expect(payouts()).toHaveLength(1);

  await payOut();
  await sees(phone, /^\$412\.50 is on its way to Visa •••• 5556\./);
  await button(phone, 'Pay out now').waitFor({ state: 'detached' });
  // Still one payout after the second try, of 41,250 cents, which is the $412.50 on the screen.
  expect(payouts()).toMatchObject([{ amount: 41_250 }]);
});

test('pulling the quotes down shows what a client has accepted meanwhile', async () => {
  await fromMenu(phone, /^Quotes/);
  await sees(phone, 'Accepted (1)');
  // Written straight to the database, behind the phone's back, so the new count can come only from
  // fetching the list again.
  await fay.query('update invoices set accepted_at = now() where user_id = $1 and invoice_number = 2102');
  await drag(phone, phone.getByText('Accepted (1)'), 0, 160);
  await sees(phone, 'Accepted (2)');
});

/**
 * Ends once email is chosen and does not wait for the outcome, because one caller expects success
 * and the other a failure.
 */
async function repriceIdasQuote(): Promise<void> {
  await fromMenu(phone, /^Quotes/);
  await button(phone, /Deck wash.*Expired/).tap();
  await button(phone, 'Edit Quote').tap();
  await enter(invoiceWizard(phone).getByLabel(/price/i), '350');
  await button(invoiceWizard(phone), /^Review/i).tap();
  await sendBy(phone, EMAIL);
}

test('an expired quote that is edited goes out at its new price, and is valid again', async () => {
  await repriceIdasQuote();
  await finish(phone, /^Quote (re)?sent/i);
  await sees(button(phone, /Deck wash.*Valid until/), '$350.00');
  // A single row with the old number shows that the edit changed the quote in place. Its validity
  // runs 14 days from today.
  expect(
    await fay.query(
      'select invoice_number, valid_until::text from invoices where user_id = $1 and client_id = $2',
      fay.clientId('Ida'),
    ),
  ).toEqual([{ invoice_number: 2102, valid_until: fay.days.date(14) }]);
});

test('an edited quote whose sending stops part-way is listed as it was saved', async () => {
  // Cuts each request that would store the PDF's path. The new price has been saved by then, so
  // the list has to show it although the sending failed.
  demo.backend.faults.next({ method: 'PATCH', body: 'pdf_storage_path' }, 'cut', { times: Infinity });
  await repriceIdasQuote();
  await sees(invoiceWizard(phone), /^Failed to finalise/);
  await button(invoiceWizard(phone), /^Close/).tap();
  await sees(button(phone, /Deck wash.*Valid until/), '$350.00');
});
