/*
 * Works through a client's page: AutoPay, quotes, charges, invoices, the rights of an office
 * worker, and the page in Spanish. Each test gets a newly made business, kept in `sam`, whose
 * members open phones of their own. Clients reach their pages through the links in mails and
 * texts. Much is done while the data beneath an open sheet changes or a request fails, to check
 * that the page catches up without losing what was typed. `sam.query` puts the id of the business
 * first, so the values passed to it start at `$2`.
 */
import { beforeEach, expect, test } from 'vitest';
import { openClient, tapFound } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, leaveAndReturn, sees, sheet } from './support/fingers.ts';
import { tab } from './support/home.ts';
import { catchText, EMAIL, finish, invoiceWizard, sendButton, sendBy } from './support/invoiceWizard.ts';
import {
  addMaxBeforeInvoicing,
  invoicingBusiness,
  type InvoicingBusiness,
} from './support/invoicingBusiness.ts';
import type { Phone } from './support/phone.ts';
import { confirm, field, untilClosed, pickSamOn, tap } from './support/wizard.ts';

const demo = freshDemo();
let sam: InvoicingBusiness;

// The tests pause AutoPay, rename clients and change rights, so each of them needs a business of
// its own.
beforeEach(async () => {
  sam = await invoicingBusiness(demo);
});

/**
 * A function, so that the cards are looked up at each use and not once when the file loads. The
 * same goes for the mails.
 */
const cards = () => demo.backend.regions.AU.cards;
const mails = () => demo.backend.regions.AU.outbox.list();
/**
 * The link ends at the first white space. A text without one makes this throw, and so fails the
 * test.
 */
const linkIn = (text: string) => /http\S+/.exec(text)![0];

/** The card of a finished visit, while it is in this state. */
const visit = (phone: Phone, service: string, state: string) =>
  button(phone, new RegExp(`^${service}, .*\\$\\d+, ${state},`));

async function openHistory(phone: Phone, client: string): Promise<void> {
  await openClient(phone, client);
  await button(phone, /^HISTORY/).tap();
}

async function quoteAction(phone: Phone, action: string): Promise<void> {
  // The number finds the quote in English and in Spanish alike.
  await button(phone, /#1101,/).tap();
  await button(sheet(phone), action).tap();
}

test('a mailed link sets up AutoPay, which the page notices by itself and can pause', async () => {
  const phone = await sam.phoneOf('Sam');
  await openClient(phone, 'Kit Noble');
  await button(phone, 'Send Payment Link').tap();
  await button(sheet(phone), 'Email').tap();
  await sees(phone, 'AutoPay setup email sent to kit@clients.example');
  await button(phone, 'Pending Confirmation').waitFor();

  const kit = await demo.newPhone();
  await kit.goto(linkIn(mails()[0]!.body));
  // The processor's events are held before Kit saves. Kit's page can thus report success while the
  // business has not heard of it yet.
  cards().events.hold();
  await button(kit, 'Save').tap();
  await sees(kit, 'Your AutoPay details are saved');
  // The processor's report comes only after the page has reloaded.
  const reloaded = phone.waitForResponse(/payment_authorities/);
  // Coming back makes the page load the authorities, and the test waits for that answer before it
  // delivers the event. The change to active therefore has to reach the page without another
  // return.
  await leaveAndReturn(phone);
  await reloaded;
  await cards().events.deliver(cards().events.list().at(-1)!);
  await sees(phone, 'Auto-Pay Active');

  await button(phone, 'Pause AutoPay').tap();
  await sees(phone, 'Auto-Pay Paused');
  const paused = 'select is_paused from payment_authorities where merchant_id = $1 and client_id = $2';
  // The page may show the pause before the database has it, hence the poll.
  await expect.poll(() => sam.query(paused, sam.Kit)).toEqual([{ is_paused: true }]);
});

test('an expired quote is renewed, repriced, accepted and booked, whatever reloads the page meanwhile', async () => {
  const phone = await sam.phoneOf('Sam');
  await openClient(phone, 'Kit Noble');
  await quoteAction(phone, 'Resend with a new date');
  await button(sheet(phone), 'Resend').tap();
  await sees(phone, /^Sent again\. Valid until/);
  // The new date is three weeks from today, counted in the days of the business.
  expect(
    await sam.query('select valid_until::text from invoices where user_id = $1 and id = $2', sam.kitsQuoteId),
  ).toEqual([{ valid_until: sam.days.date(21) }]);

  // After a change of the client, the page gives the wizard the same quote as a new record.
  async function returnToRenamed(name: string) {
    // The new name on the page proves that the changed record has arrived. Without that wait, the
    // checks that follow could run against the old one.
    await sam.query('update clients set name = $3 where user_id = $1 and id = $2', sam.Kit, name);
    await leaveAndReturn(phone);
    await phone.getByText(`Billed as ${name}`).waitFor();
  }
  await quoteAction(phone, 'Edit Quote');
  // The price is typed but not saved when the client's record changes. Kit's page shows $420.00
  // later, so the input has to survive the reload.
  await enter(invoiceWizard(phone).getByRole('textbox', { name: 'Price' }), '420');
  await returnToRenamed('Kit A. Noble');
  await button(invoiceWizard(phone), 'REVIEW').tap();
  // Catching starts before the sending, and the link is awaited further down.
  const text = await catchText(phone);
  await sendBy(phone, /^SMS/);
  await sees(invoiceWizard(phone), 'Quote ready in your messages');
  // The wizard now shows its result, and the second rename must not send it back to editing.
  await returnToRenamed('Kit B. Noble');
  await finish(phone, 'Quote ready in your messages');

  const kit = await demo.newPhone();
  await kit.goto(linkIn(await text.link));
  await sees(kit, '$420.00');
  await button(kit, 'Accept').tap();
  await sees(kit, /^Accepted on/);

  // Kit accepted on another phone, so Sam's page has to load again before it offers to schedule.
  await leaveAndReturn(phone);
  await button(phone, 'Schedule').tap();
  await field(phone, 'Duration').waitFor();
  // The clients cannot be loaded for a while, and the page behind the booking wizard shows Retry.
  // The wizard has to keep what it took from the quote, including the new price of 420.
  const outage = demo.backend.faults.next({ path: '/rest/v1/clients' }, { status: 500 }, { times: Infinity });
  await leaveAndReturn(phone);
  await phone.getByText('Retry').first().waitFor();
  outage.release();
  expect(await field(phone, 'Description').inputValue()).toBe('Deck wash');
  expect(await field(phone, 'Price').inputValue()).toBe('420');
  await field(phone, 'Duration').fill('60');
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await pickSamOn(phone, sam.days.date(2));
  await confirm(phone);
  await untilClosed(phone);
  await sees(phone, 'Booked for ');
});

test('the page shows the draft that a declined charge leaves, and a charge whose answer was lost', async () => {
  const { faults } = demo.backend;
  const charge = { path: /stripe-charge-client/ };
  const phone = await sam.phoneOf('Sam');
  // Looks in the dialog alone, as the sheet beneath has a button that starts with the same word.
  const agree = () => button(phone.getByRole('dialog', { name: 'Confirm Charge' }), 'Charge').tap();
  await openHistory(phone, 'Vic Ward');
  // With AutoPay on, the send button leads to a charge, as it does for the weeding below. Pausing
  // it lets this invoice go out as a text.
  await button(phone, 'Pause AutoPay').tap();
  await visit(phone, 'Mowing', 'To Invoice').tap();
  await sendBy(phone, /^SMS/);
  await finish(phone, 'Invoice ready in your messages');
  await button(phone, 'Resume AutoPay').tap();

  await visit(phone, 'Mowing', 'Invoiced').tap();
  await button(sheet(phone), 'Get Paid').tap();
  await button(sheet(phone), /^Charge AutoPay/).tap();
  // The backend carries out the charge, but the phone gets no answer. The page must find out that
  // it went through, rather than report a failure and invite a second charge.
  faults.next(charge, 'lost-answer');
  await agree();
  await sees(phone, 'Payment successful.');
  await visit(phone, 'Mowing', 'Paid via Stripe').waitFor();

  // This answer is made up by the test, so the refusal does not depend on any card.
  faults.next(charge, {
    status: 400,
    body: { success: false, code: 'card_declined', error: 'Your card was declined.' },
  });
  await visit(phone, 'Weeding', 'To Invoice').tap();
  await sendButton(phone).tap();
  await agree();
  await agree();
  await sees(invoiceWizard(phone), 'Your card was declined.');
  // Closing the wizard after the refusal leaves an invoice of $70 behind, which has to show in the
  // list without a reload.
  await button(invoiceWizard(phone), 'Close').tap();
  await tab(phone, 'Invoices').tap();
  await button(phone, /^Vic Ward, Invoice, \$70,/).waitFor();
});

test('the office invoices for the business, and sees its money only with the finance right', async () => {
  const phone = await sam.phoneOf('Ana');
  await openHistory(phone, 'Vic Ward');
  // `count` does not wait, but `openHistory` has already waited for the page to show the client.
  // Neither the tab nor the AutoPay state may be there for Ana.
  expect(await tab(phone, 'Invoices').or(phone.getByText('Auto-Pay Active')).count()).toBe(0);
  // Vic has AutoPay, so the page looks for the business's card account. Ana's own profile has none.
  await visit(phone, 'Mowing', 'To Invoice').tap();
  await button(invoiceWizard(phone), 'SEND INVOICE · $95.00').waitFor();
  await button(invoiceWizard(phone), 'Close').tap();
  await button(phone, 'Back').tap();

  await openHistory(phone, 'Kim');
  await visit(phone, 'Mowing', 'To Invoice').tap();
  await button(invoiceWizard(phone), /Advanced settings/).tap();
  // Ana can send the invoice, while its advanced settings stay with the owner.
  await sees(invoiceWizard(phone), 'Set by the owner');
  await sendBy(phone, EMAIL);
  await finish(phone, 'Invoice Sent!');
  await visit(phone, 'Mowing', 'Invoiced').waitFor();

  await sam.query(
    'update business_members set can_see_finances = true where business_id = $1 and user_id = $2',
    sam.ids.Ana,
  );
  // The right was changed in the database, so the app is loaded anew to pick it up.
  await phone.reload();
  await openClient(phone, 'Vic Ward');
  await sees(phone, 'Auto-Pay Active');
  await tab(phone, 'Invoices').waitFor();
});

test('a first invoice needs the tax number, and offers to turn the reminders off', async () => {
  const phone = await demo.phoneOfUser(await addMaxBeforeInvoicing(demo, sam), sam.tzid);
  const invoice = invoiceWizard(phone);
  await openHistory(phone, 'Client 0001');
  await visit(phone, 'Mowing', 'To Invoice').tap();
  await sees(invoice, 'Before your first invoice');
  await invoice.getByRole('radio', { name: /^Yes/ }).tap();
  // The first attempt leaves the number out on purpose and has to be refused with a reason.
  await button(invoice, 'Save and continue').tap();
  await sees(invoice, 'Enter your ABN before sending tax invoices.');
  // This number passes the ABN check: less 1 in its first digit, the weighted sum is 534, which is
  // 6 × 89.
  await enter(invoice.getByRole('textbox', { name: 'ABN' }), '51 824 753 556');
  await button(invoice, 'Save and continue').tap();

  await sendBy(phone, EMAIL);
  await sees(invoice, 'still active');
  // The `s` lets the dots run across lines, and `\W+` bridges the breaks between a day and its
  // state. The pattern also fixes the order of the three days.
  expect(await invoice.innerText()).toMatch(/day 3\W+still active.*day 7\W+due today.*day 10\W+overdue/s);
  await button(invoice, /^Turn off/).tap();
  // The button that opened the dialog starts with the same words, so the search is limited to the
  // dialog.
  await button(phone.getByRole('dialog', { name: 'Turn off' }), 'Turn off').tap();
  await sees(phone, 'Automatic invoice reminders are off.');
});

test('a quote is renewed and texted in Spanish', async () => {
  const phone = await sam.phoneOf('Sam');
  const quote = phone.getByRole('dialog', { name: 'Cotización', exact: true });
  async function hasNoEnglish() {
    // The `\b` limits the match to whole words: "Editar" and "visita" pass, although they contain
    // "edit" and "visit".
    const words = /\b(quote|invoice|client|send|resend|valid|until|days|edit|visit|add|and|the|your)\b/i;
    expect(await phone.locator('body').innerText()).not.toMatch(words);
  }
  await phone.setViewportSize({ width: 320, height: 640 });
  // An init script runs ahead of the page's own on each load. It has no effect on the page already
  // open, hence the reload.
  await phone.addInitScript(() => Object.defineProperty(navigator, 'languages', { value: ['es-US'] }));
  await phone.reload();
  await button(phone, /^Menú/).tap();
  await button(sheet(phone), /^Clientes/).tap();
  await enter(phone.getByLabel('Buscar clientes...'), 'Kit Noble');
  await tapFound(phone, 'Kit Noble');

  await quoteAction(phone, 'Reenviar con nueva fecha');
  await sees(phone, '¿Reenviar esta cotización?');
  await hasNoEnglish();
  await button(sheet(phone), 'Reenviar').tap();
  await sees(phone, /^Enviada otra vez\. Válida hasta el/);
  await quoteAction(phone, 'Editar cotización');
  await button(quote, 'REVISAR').tap();
  await button(quote, 'Cambiar cómo se envía').tap();
  await phone.getByRole('radio', { name: /^SMS/ }).tap();
  await hasNoEnglish();
  // The quote below has such a button too, and is on top until the sheet has slid in.
  const channels = phone.getByRole('dialog', { name: 'Enviar a Kit Noble' });
  // The amount at the end is the quote's first price, as nothing has repriced it in this test.
  await button(channels, /ENVIAR COTIZACIÓN · \$400\.00$/).tap();
  await sees(quote, 'Cotización lista en tus mensajes');
  await hasNoEnglish();
});
