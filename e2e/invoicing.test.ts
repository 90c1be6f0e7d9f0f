/*
 * Follows the invoice wizard from a visit in a client's history to the sent e-mail, text or card
 * payment. The beforeEach hook seeds the business in `sam`; historyOf then opens a client's page
 * with the history unfolded, tapVisit opens a visit, and the wizard helpers send or charge. Hal's
 * journeys are about sending and what he owes, Vic's about a saved card. Results are read back
 * from the database, the outbox and the card service, while faults set just before a step stand
 * for a poor network.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Row } from '../local/rows.ts';
import { fromMenu, openClient, tapFound } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { card, tab } from './support/home.ts';
import { catchText, EMAIL, finish, invoiceWizard, sendButton, sendBy } from './support/invoiceWizard.ts';
import { type InvoicingBusiness, invoicingBusiness } from './support/invoicingBusiness.ts';
import type { Phone } from './support/phone.ts';
import { confirm, untilClosed, pickSamOn, tap, typeService } from './support/wizard.ts';

const demo = freshDemo();
let sam: InvoicingBusiness;

beforeEach(async () => {
  sam = await invoicingBusiness(demo);
});

const CHARGE = { method: 'POST', path: '/functions/v1/stripe-charge-client' };

const mails = () => demo.backend.regions.AU.outbox.list();
const cards = () => demo.backend.regions.AU.cards;

/** The invoices that the journey has made, oldest first. */
const newInvoices = () =>
  sam.query<Row<'invoices'>>(
    `select * from invoices where user_id = $1 and invoice_number > 1202 and status <> 'void' order by invoice_number`,
  );

const visitsOf = (clientId: string, service: string) =>
  sam.query<Row<'jobs'>>(
    `select * from jobs where user_id = $1 and client_id = $2 and service_type = $3 and status = 'completed'`,
    clientId,
    service,
  );

async function historyOf(client: string): Promise<Phone> {
  const phone = await sam.phoneOf('Sam');
  await openClient(phone, client);
  await button(phone, /^HISTORY \(/).tap();
  return phone;
}

/** The history stands last on the page. */
const tapVisit = (phone: Phone, name: RegExp) => button(phone, name).last().tap();

/**
 * Looks at the Invoices tab and returns to Jobs, where the history is, so that tapVisit can follow
 * directly. The exact match keeps "$80" from being found in "$180".
 */
async function owes(phone: Phone, amount: string): Promise<void> {
  await tab(phone, /^Invoices/i).tap();
  await phone
    .getByRole('button', { name: /^outstanding/i })
    .getByText(amount, { exact: true })
    .waitFor();
  await tab(phone, /^Jobs/i).tap();
}

/**
 * Looked up inside the dialog, as the wizard behind it has a charge button of its own.
 */
const agreeToCharge = (phone: Phone) =>
  button(phone.getByRole('dialog', { name: 'Confirm Charge' }), 'Charge').tap();

/** The second question stands in for the screen lock, which a browser lacks. */
async function charge(phone: Phone, amount: string): Promise<void> {
  // The amount is part of the button's name, so a wrong price already fails here. Both questions
  // are called "Confirm Charge"; waiting for the words about the screen lock keeps the second
  // answer from going to the first question.
  await button(invoiceWizard(phone), `CHARGE CARD · ${amount}`).tap();
  await agreeToCharge(phone);
  await sees(phone, /screen lock/i);
  await agreeToCharge(phone);
}

test('an invoice is sent, edited, paid, owed again, and takes further work', async () => {
  const phone = await historyOf('Hal Cook');
  const wizard = invoiceWizard(phone);
  await owes(phone, '$180');
  await tapVisit(phone, /Mowing/);
  // The price includes 10% GST, which makes the tax one eleventh: 60 / 11 = 5.45. The card fee
  // comes off the owner's share: 60 - 2.32 = 57.68.
  await sees(wizard, 'Includes $5.45 GST (prices include GST)');
  await sees(wizard, 'You get $57.68 · card fee $2.32 is on you');

  await phone.setOnline(false);
  // This try without a connection must leave the wizard open and send nothing: after the second
  // try there is one mail, and the debt has grown once, from 180 to 240.
  await button(wizard, 'SEND INVOICE · $60.00').tap();
  await sees(phone, /check your connection/i);
  await phone.setOnline(true);
  await sendBy(phone, EMAIL, { remember: true });
  await finish(phone, 'Invoice Sent!');
  expect(mails()).toHaveLength(1);
  const hals = await demo.newPhone();
  // The client's phone follows the first link in the mail, as Hal would.
  await hals.goto(/http\S+/.exec(mails()[0]!.body)![0]);
  await sees(hals, '$60.00');
  await owes(phone, '$240');

  // The remembered channel is offered. The row says that the mail was sent, although its answer is lost.
  await tapVisit(phone, /Mowing/);
  await button(phone, 'Edit & Resend').tap();
  await button(wizard, 'Add a line').tap();
  await enter(wizard.getByRole('textbox', { name: 'What was done' }), 'Green waste');
  await phone.keyboard.press('Enter');
  await enter(wizard.getByRole('textbox', { name: 'PRICE ($)' }), '20');
  demo.backend.faults.next({ method: 'POST', path: '/functions/v1/send-invoice-email' }, 'lost-answer');
  await button(wizard, 'RESEND INVOICE · $80.00').tap();
  await finish(phone, 'Invoice Sent!');
  expect(mails()).toHaveLength(2);
  // The invoice grew from 60 to 80, so 240 becomes 260. A second invoice beside the first would
  // have made it 320.
  await owes(phone, '$260');

  await tapVisit(phone, /Mowing/);
  await button(phone, 'Mark Paid').tap();
  // Paying the 80 takes 260 back to 180, and undoing the payment restores it.
  await owes(phone, '$180');
  await tapVisit(phone, /Mowing.*paid/i);
  await button(phone, 'Mark Unpaid').tap();
  await owes(phone, '$260');

  await tapVisit(phone, /Mowing.*Invoiced/);
  // This books a new visit for today, which has to be done from the home screen before its price
  // can be added to the invoice.
  await button(phone, 'Add More Work').tap();
  await typeService(phone, 'Edging', 25, 15);
  await tap(phone, 'Next');
  await pickSamOn(phone, sam.days.date(0));
  await confirm(phone);
  await untilClosed(phone);
  await button(phone, /^(Go )?back$/i).tap();
  await fromMenu(phone, /^Home/);
  await sees(phone, 'End of Day'); // for the visit left over from yesterday
  await button(sheet(phone), 'Close').tap();
  await button(card(phone, 'Hal Cook'), /^done$/i).tap();
  await tab(phone, /^Completed/).tap();
  await button(card(phone, 'Hal Cook'), /^Add to invoice/).tap();
  await sees(wizard, 'Add to Invoice #1203');
  await button(wizard, /^REVIEW/i).tap();
  await button(wizard, 'SEND INVOICE · $105.00').tap();
  await finish(phone, 'Invoice Sent!');
  // The lines add up to 60 + 20 + 25 = 105 on the one invoice that the test has made.
  expect(await newInvoices()).toMatchObject([
    { status: 'sent', total_amount: '105.00', items: [{ price: 60 }, { price: 20 }, { price: 25 }] },
  ]);
  // The price of the Edging already stands on the invoice of the Mowing, so the visit itself is
  // marked as needing none.
  expect(await visitsOf(sam.Hal, 'Edging')).toMatchObject([{ payment_status: 'no_invoice' }]);
});

test('two phones that invoice the same visit make one invoice and one e-mail', async () => {
  const [first, second] = await Promise.all([historyOf('Hal Cook'), historyOf('Hal Cook')]);
  for (const phone of [first, second]) {
    await tapVisit(phone, /Hedging/);
    // Both wizards must be open before either sends, or the second phone would find the visit
    // already invoiced and there would be no clash.
    await sendButton(phone).waitFor();
  }
  await sendBy(first, EMAIL);
  await finish(first, 'Invoice Sent!');
  await sendBy(second, EMAIL);
  await sees(second, /^This has been sent since you opened it/);
  await button(sheet(second), 'Cancel').tap();
  // After the warning is cancelled the wizard knows of the first phone's invoice and offers to
  // resend it. Nothing more has been sent, as the single mail shows.
  await button(invoiceWizard(second), 'RESEND INVOICE · $75.00').waitFor();
  expect(await newInvoices()).toMatchObject([{ status: 'sent', total_amount: '75.00' }]);
  expect(mails()).toHaveLength(1);

  // The second phone's page learns of the first one's invoice.
  await button(invoiceWizard(second), 'Close').tap();
  // The starting 180 and the 75 of this visit, counted once.
  await owes(second, '$255');
});

test('a saved card is charged, passed over above its limit, and waited for while it settles', async () => {
  const phone = await historyOf('Vic Ward');
  const wizard = invoiceWizard(phone);
  await tapVisit(phone, /Mowing/);
  await charge(phone, '$95.00');
  await finish(phone, 'Payment Charged!');
  await tapVisit(phone, /Mowing.*paid/i);
  await button(phone, 'Paid via Stripe').tap();

  // Set up before the text is sent, because the link is caught at the moment the app opens it.
  const text = await catchText(phone);
  await tapVisit(phone, /Hedging/);
  await button(wizard, 'CHARGE CARD · $150.00').tap();
  await sees(phone, /over the client's authorised limit of \$120\.00/);
  await button(phone, 'OK').tap();
  // The lookahead passes over a choice that joins the text with something else by " +", and takes
  // the text alone.
  await sendBy(phone, /^(SMS|Text)(?! \+)/);
  await sees(wizard, 'Invoice ready in your messages');
  expect(await text.link).toMatch(/^sms:0412555201\?body=.*\/invoice\?t=/s);
  expect(await newInvoices()).toMatchObject([{ status: 'paid' }, { status: 'sent', sent_via: 'sms' }]);

  const later = await historyOf('Vic Ward');
  // Applies to the next payment, so it has to come before the charge.
  cards().next('settles_later');
  await tapVisit(later, /Weeding/);
  await charge(later, '$70.00');
  await finish(later, 'Payment Processing!');
  // The second payment is the 70 for the Weeding, as the 150 above the limit never reached the
  // card service. Once it settles, the visit counts as paid without a further step on the phone.
  await cards().settle(cards().payments()[1]!.id);
  expect(cards().payments()).toMatchObject([{ amount: 9500 }, { amount: 7000, status: 'succeeded' }]);
  expect(await visitsOf(sam.Vic, 'Weeding')).toMatchObject([{ payment_status: 'paid' }]);
});

test('a charge that is answered after the app has stopped waiting is made once, and not called failed', async () => {
  const [phone, other] = await Promise.all([historyOf('Vic Ward'), historyOf('Vic Ward')]);
  await tapVisit(other, /Mowing/);
  // The other phone has its wizard open before the charge, and so can still try to charge a visit
  // that is paid by then.
  await sendButton(other).waitFor();
  // The answer is held back for 16 seconds. The fault takes the next charge request, so the other
  // phone must not charge before this one.
  demo.backend.faults.next(CHARGE, 'late-answer', { ms: 16_000 });
  await tapVisit(phone, /Mowing/);
  await charge(phone, '$95.00');
  await finish(phone, 'Payment Charged!');

  await charge(other, '$95.00');
  await sees(other, /^This invoice was just paid/);
  expect(cards().payments()).toMatchObject([{ amount: 9500 }]);
  expect(await newInvoices()).toMatchObject([{ status: 'paid' }]);
});

test('a wizard that could not load, and an invoice that could not be finalised, are tried again', async () => {
  const { faults } = demo.backend;
  const phone = await historyOf('Hal Cook');
  const wizard = invoiceWizard(phone);
  await owes(phone, '$180');
  // Set after the history has loaded, as that needs the jobs too. Loading keeps failing until the
  // release, so Retry can work only after it.
  const outage = faults.next({ method: 'GET', path: '/rest/v1/jobs' }, { status: 400 }, { times: Infinity });
  await tapVisit(phone, /Hedging/);
  await sees(wizard, "Couldn't load this invoice");
  outage.release();
  await button(wizard, 'Retry').tap();

  // Recognised by its body alone, so a write that carries this field is cut whatever its path.
  const refusal = faults.next({ method: 'PATCH', body: 'pdf_storage_path' }, 'cut', { times: Infinity });
  await sendBy(phone, EMAIL);
  await sees(wizard, /^Failed to finalise invoice/);
  refusal.release();
  await button(wizard, 'Retry').tap();
  await finish(phone, "Saved, but the email didn't send.");
  expect(mails()).toEqual([]);
  // The mail did not go out, yet the invoice is kept and owed: 180 + 75 = 255.
  await owes(phone, '$255');
});

test('the review speaks Spanish', async () => {
  const phone = await sam.phoneOf('Sam');
  // An init script runs before the page's own scripts on the next load, so the language takes
  // effect with the reload.
  await phone.addInitScript(() => Object.defineProperty(navigator, 'languages', { value: ['es-US'] }));
  await phone.reload();
  await button(phone, /^Menú/).tap();
  await button(sheet(phone), /^Clientes/).tap();
  await enter(phone.getByLabel(/^Buscar clientes/), 'Hal Cook');
  await tapFound(phone, 'Hal Cook');
  await button(phone, /^HISTORIAL \(/).tap();
  await tapVisit(phone, /Mowing/);
  await button(phone, 'ENVIAR FACTURA · $60.00').waitFor();
  const shown = await phone.getByRole('dialog', { name: 'Factura' }).innerText();
  expect(shown).toMatch(/\$5\.45.*\$57\.68/s);
  // Looks for whole English words that would give away an untranslated text. The service name is
  // left out, since it is the business's own wording and stays "Mowing".
  expect(shown).not.toMatch(/\b(invoice|client|pays|includes?|fee|send|change|add|and|the)\b/i);
});
