import { expect, test } from 'vitest';
import { linkBank, openBankSheet, refreshBanks } from './support/bankFeed.ts';
import { fromMenu, openClient } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, drag, enter, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import { card, jobAction, pickFromMonth, planTheDay, stepDays, tab } from './support/home.ts';
import { publishMileageRates } from './support/mileage.ts';
import {
  billDay,
  bookForKit,
  deleteBusiness,
  describeBusiness,
  giveToKit,
  hireKit,
  importClients,
  type NewBusiness,
  payByLink,
  refund,
  saveCard,
  signUp,
  takeCards,
} from './support/newBusiness.ts';
import type { Phone } from './support/phone.ts';
import { photoOf } from './support/photo.ts';
import { untilSaved } from './support/settings.ts';
import { signInToTeam } from './support/signIn.ts';
import { amountOf, exported, savedBy, totalsOf } from './support/taxScreen.ts';
import { confirm, field, untilClosed, pickClient, tap, typeService, wizard } from './support/wizard.ts';

const demo = freshDemo();

/**
 * Today's work, in dollars. One eleventh of each price is GST. A card payment costs 1.7 % and $1.30.
 *
 *                                           price    GST    fee
 *   Ada   charged by AutoPay                  110     10   3.17
 *   Ben   pays by the link in his mail        220     20   5.04
 *   Cal   pays into the bank account          330     30
 *   Dot   pays in cash                         55      5
 *   Eve   pays by link, and gets it back      165     15   4.11
 *   Fay   her invoice is voided                88      8
 *
 *   Done                    968.00    all six
 *   Received                880.00    without Fay; 800.00 before GST
 *   Kept                    715.00    without Eve; 650.00 before GST, and 65.00 GST
 *   Card fees                12.32    Eve's isn't given back
 *   Kit                      60.00    two hours at 30
 *   Fuel                    110.00    100.00 before GST
 *   Profit                  477.68    650.00 - 12.32 - 60.00 - 100.00
 *   On the card account     317.68    110 + 220 - 12.32
 */
const WORK = [
  { client: 'Ada Hill', service: 'Mowing', price: 110, frequency: 'Weekly' },
  { client: 'Ben Cole', service: 'Hedging', price: 220 },
  { client: 'Cal Dunn', service: 'Gutters', price: 330 },
  { client: 'Dot Eley', service: 'Weeding', price: 55 },
  { client: 'Eve Ford', service: 'Edging', price: 165 },
  { client: 'Fay Gray', service: 'Pruning', price: 88 },
];
const ADDRESSES = {
  'Ada Hill': '3 Oak Rd',
  'Ben Cole': '5 Elm St',
  'Cal Dunn': '7 Bay St',
  'Dot Eley': '9 Hill Rd',
  'Eve Ford': '11 Oak Rd',
  'Fay Gray': '13 Elm St',
  'Gil Hart': '15 Bay St',
  'Hal Ives': '17 Hill Rd',
};

// Each step takes a moment, and there are hundreds.
const patient = { timeout: 900_000 };

test(
  'a business begins, works, is paid in every way, and adds up to the cent until it is gone',
  patient,
  async () => {
    const mia = await signUp(demo, { region: 'AU', email: 'mia@mias.example', businessName: 'Mia’s Mowing' });
    const day = (fromToday: number) => mia.today.add({ days: fromToday }).toString();
    await publishMileageRates(mia.region.db, mia.today);
    await setUpMoney(mia);
    await importClients(mia.phone, ADDRESSES);
    await hireKit(mia.phone);
    await fromMenu(mia.phone, 'Home');
    for (const visit of WORK) await bookForKit(mia.phone, visit, day(0));
    await sees(mia.phone, 'Booked (6): $968');

    const client = await mia.newPhone();
    await quoteGil(mia, client);
    await bookGilsQuote(mia.phone, day(1));
    await startHalsSeason(mia.phone, day(1));

    await workKitsDay(mia);
    await moveRainedOutDay(mia);

    await saveCard(mia, client, 'Ada Hill');
    await closeDay(mia);
    await payByLink(mia, client, 'ben', '$220.00');
    await payByLink(mia, client, 'eve', '$165.00');
    await refund(mia, 'Eve Ford');
    await matchCalsTransfer(mia);
    await voidFaysInvoice(mia.phone);
    await logFuel(mia.phone);
    await logDrive(mia.phone);

    await compareScreens(mia.phone);
    await compareFiles(mia.phone);
    await deleteBusiness(mia, 8);
  },
);

/** She charges GST, names her bank account on invoices, and takes cards. */
async function setUpMoney(mia: NewBusiness): Promise<void> {
  const { phone } = mia;
  await fromMenu(phone, 'Settings');
  await describeBusiness(mia, '1 Park Rd', 'Mia Moss');
  await button(phone, /^Bank details and tax/).tap();
  await enter(phone.getByLabel('BSB'), '062-000');
  await enter(phone.getByLabel('Account #'), '12345678');
  await phone.getByRole('switch', { name: 'Show on invoices' }).tap();
  await untilSaved(phone);
  await button(phone, 'Tax details').tap();
  await phone.getByRole('radio', { name: 'Yes, I charge GST' }).tap();
  await enter(phone.getByRole('textbox', { name: 'ABN' }), '51 824 753 556');
  await button(phone, 'Save and continue').tap();
  await sees(phone, 'GST accounting basis');
  await button(phone, 'Back').tap();
  await takeCards(phone);
}

/** A deck wash, which he accepts on his own phone. */
async function quoteGil({ phone, linkFor }: NewBusiness, client: Phone): Promise<void> {
  await button(phone, 'New job').tap();
  await pickClient(phone, 'Gil Hart');
  await typeService(phone, 'Deck wash', 440);
  await wizard(phone).getByRole('switch', { name: 'Quote only?' }).tap();
  await tap(phone, 'Next');
  await tap(phone, /^Send it now/);
  await tap(phone, /^Email/);
  await sees(wizard(phone), 'Deck wash has been sent to Gil Hart.');
  await tap(phone, 'Done');
  await untilClosed(phone);
  await client.goto(linkFor('gil'));
  expect(await amountOf(client, 'GST (10%)')).toBe('$40.00');
  await button(client, 'Accept').tap();
  await sees(client, /^Accepted on/);
}

/** From the list of quotes. */
async function bookGilsQuote(phone: Phone, date: string): Promise<void> {
  await fromMenu(phone, 'Quotes');
  await button(phone, 'Schedule').tap();
  await enter(field(phone, 'Duration'), '60');
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await giveToKit(phone, date);
  await confirm(phone);
  await untilClosed(phone);
  await button(phone, 'Back').tap();
}

/** Weekly mowing for three months, which they have agreed on. */
async function startHalsSeason(phone: Phone, firstVisit: string): Promise<void> {
  await openClient(phone, 'Hal Ives');
  await button(phone, 'Start a seasonal for this client').tap();
  await enter(field(phone, 'Duration'), '30');
  await typeService(phone, 'Mowing', 55);
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await giveToKit(phone, firstVisit);
  await tap(phone, 'Next');
  await tap(phone, /^~3 months/);
  await tap(phone, 'Review');
  await tap(phone, 'They’ve agreed, book it now');
  await untilClosed(phone);
  await sees(phone, /^Visits 0 of /);
  await button(phone, 'Back').tap();
}

/**
 * Half of the work is done without a signal. Kit's shift is a minute long, so he asks for the two hours that he has
 * worked.
 */
async function workKitsDay({ email, phone, id, region, newPhone }: NewBusiness): Promise<void> {
  const kits = await newPhone();
  await signInToTeam(kits, email, 'kit', 'kit-pass-1');
  await button(kits, 'Got it').tap();
  await button(kits, /CLOCK IN/).tap();
  await button(sheet(kits), 'Clock In').tap();
  await button(kits, /Tap to clock out/).waitFor();
  await drag(kits, card(kits, 'Ada Hill').getByText('Ada Hill'), 120);
  await button(card(kits, 'Ada Hill'), 'Start').first().tap();
  const count = async (state: string) =>
    (await region.db.query(`select from jobs where user_id = $1 and ${state}`, [id])).rowCount;
  await expect.poll(() => count('started_at is not null')).toBe(1);

  const finish = async (clients: string[]) => {
    for (const client of clients) await button(card(kits, client), 'DONE').tap();
  };
  await kits.setOnline(false);
  await finish(['Ada Hill', 'Ben Cole', 'Cal Dunn']);
  await sees(kits, '3/6 done');
  await kits.setOnline(true);
  await finish(['Dot Eley', 'Eve Ford', 'Fay Gray']);
  await expect.poll(() => count("status = 'completed'")).toBe(6);
  await button(kits, /Tap to clock out/).tap();
  await button(sheet(kits), 'Clock Out').tap();
  await sees(kits, /^Shift ended/);

  await fromMenu(kits, 'My hours');
  await button(kits, /0h \d+m|—/).tap(); // a dash, if the whole shift was within a minute
  await button(kits, 'Edit time for Shift').tap();
  await enter(sheet(kits).getByLabel('Start'), '07:00');
  await sheet(kits).getByLabel('Finish').fill('09:00');
  await sheet(kits).getByLabel('Why?').fill('Loaded the truck');
  await button(sheet(kits), 'Done').tap();
  await sees(kits, 'Draft · not sent');
  await untilSheetsSettled(kits); // it gives the focus back to the line, which scrolls there
  await button(kits, 'Send to owner').tap();
  await sees(kits, 'Awaiting owner');

  await fromMenu(phone, 'Timesheets');
  await phone.getByRole('tab', { name: 'Requests' }).tap();
  await button(phone, /Loaded the truck/).tap();
  await button(sheet(phone), 'Approve correction').tap();
  await sees(sheet(phone), 'Approved');
  await button(sheet(phone), 'Close').tap();
  await phone.getByRole('tab', { name: 'Hours' }).tap();
  await sees(phone, '$60.00');
}

/** Tomorrow's visits, to Gil and Hal, go to the third day from now. */
async function moveRainedOutDay(mia: NewBusiness): Promise<void> {
  const { phone, today } = mia;
  const next = (name: string | RegExp) => button(sheet(phone), name).tap();
  await fromMenu(phone, 'Home');
  await stepDays(phone, 1);
  for (const client of ['Gil Hart', 'Hal Ives']) await card(phone, client).waitFor();
  await planTheDay(phone, /^Bulk reschedule/);
  await next('Next');
  await next(/^Pick a day/);
  await pickFromMonth(phone, today, 3);
  await next('Next');
  await next('Move 2 jobs');
  await next('Tell these 2 clients');
  await next('Next · 2 ticked');
  await next('Next');
  await next('Send now');
  await next('Next');
  await sheet(phone)
    .getByRole('radio', { name: /^Email,/ })
    .tap();
  await next('Send');
  await sees(phone, '2 emails sent.');
  await next('Done');
  await mia.aMinutePasses();
  await expect.poll(() => mia.mailTo('hal')).toMatch(/^Your visit has moved from /m);
}

/** Dot has paid in cash. The others are charged or invoiced in one go. */
async function closeDay(mia: NewBusiness): Promise<void> {
  const { phone } = mia;
  await fromMenu(phone, 'Home');
  await stepDays(phone, -1);
  await tab(phone, 'Completed (6)').tap();
  await jobAction(phone, 'Dot Eley', 'Mark Paid');
  await sees(card(phone, 'Dot Eley'), 'Paid');
  await tab(phone, /^Pending/).tap();
  await button(phone, 'CLOSE DAY').tap();
  await sees(sheet(phone), 'Margin: $908');
  // The value of the work that was done, whatever becomes of its payment.
  expect(await sheet(phone).innerText()).toMatch(/EARNED\s+\$968\s+COMPLETED\s+6\/6/);
  await sees(sheet(phone), /^5 jobs to invoice · \$913/);
  await billDay(mia, { charged: '$110.00', invoices: 4 });
}

async function matchCalsTransfer({ phone, region, invoiceOf }: NewBusiness): Promise<void> {
  const { banks } = region;
  banks.nextHistory([]);
  await openBankSheet(phone, '$317.68');
  await linkBank(phone);
  await button(sheet(phone), 'Linked bank accounts (1)').waitFor();
  const { number } = await invoiceOf('Cal Dunn');
  banks.post([{ description: `FAST TRANSFER C DUNN INV${number}`, cents: 33_000 }]);
  await refreshBanks(phone);
  await sees(sheet(phone), '1 matched for you');
  await button(sheet(phone), 'Close').tap();
}

/** Her work is to be invoiced again. */
async function voidFaysInvoice(phone: Phone): Promise<void> {
  await phone.getByRole('tab', { name: 'Invoices' }).tap();
  await button(phone, /^Fay Gray, Pruning/)
    .getByText('$88')
    .tap();
  await button(sheet(phone), 'Void Invoice').tap();
  await button(phone.getByRole('dialog', { name: 'Void Invoice' }), 'Void Invoice').tap();
  await sees(phone, 'To Invoice (1)');
}

async function logFuel(phone: Phone): Promise<void> {
  await fromMenu(phone, 'Expenses');
  await button(phone, 'Add Expense').tap();
  const buffer = await photoOf(phone, ['Corner Fuel', 'Petrol 110.00', 'Total 110.00']);
  const [chooser] = await Promise.all([
    phone.waitForEvent('filechooser'),
    button(phone, /^Choose from Gallery/).tap(),
  ]);
  await chooser.setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer });
  await button(phone, 'Allow').tap();
  const next = (name: string | RegExp) => button(sheet(phone), name).tap();
  const entry = (label: string) => sheet(phone).getByLabel(label, { exact: true });
  await expect.poll(() => entry('Describe the expense').inputValue()).toBe('Petrol');
  await next('Next');
  expect(await entry('How much?').inputValue()).toBe('110');
  await next('Next');
  await next(/^Fuel/);
  await next('Next');
  await next('Today — Save');
  await sees(phone, 'Receipt attached!');
  await next('Done');
  await sees(phone, '$100.00');
}

/** A drive of 13 km, from home to Gil. */
async function logDrive(phone: Phone): Promise<void> {
  await fromMenu(phone, 'Mileage');
  await button(phone, 'Yes, a place of business').tap();
  await button(phone, 'Add a trip').tap();
  for (const [end, place] of [
    [/^From,/, 'Home'],
    [/^To,/, 'Gil Hart'],
  ] as const) {
    await button(sheet(phone), end).tap();
    await button(sheet(phone), new RegExp(`^${place}`)).tap();
  }
  await sees(sheet(phone), /^Road distance from the map/);
  await enter(phone.getByLabel('Kilometres'), '13');
  await button(sheet(phone), 'Save').tap();
  await sees(phone, /^Week: business 13\.0 km/);
  await button(phone, 'Back').tap();
}

async function compareScreens(phone: Phone): Promise<void> {
  await fromMenu(phone, 'Home');
  await sees(phone, 'Team: 6/6 done · $968');

  await fromMenu(phone, /^Invoices/);
  for (const [group, amount] of [
    ['To Invoice (1)', '$88'],
    ['Owed (0)', '$0'],
    ['Paid (4)', '$715'],
  ] as const)
    await button(phone, `${group} ${amount}`).waitFor();
  await phone.getByRole('tab', { name: 'Payments' }).tap();
  await sees(phone, '$317.68 available now');
  for (const { client, price } of WORK.slice(0, 5))
    await button(phone, new RegExp(`^${client}\\s+\\$${price}\\.00`)).waitFor();

  await openClient(phone, 'Cal Dunn');
  await phone.getByRole('tab', { name: 'Invoices' }).tap();
  await expect.poll(() => amountOf(phone, 'LIFETIME VALUE')).toBe('$330');
  await button(phone, 'Back').tap();

  await fromMenu(phone, 'Tax');
  await sees(phone, /^Income received/);
  const figures = {
    'Income received, excluding collected tax, before refunds': '$800.00',
    'GST COLLECTED': '$65.00',
    'Card fees (Tavrel payments)': '$-12.32',
    'Refunds made (ex GST)': '$-150.00',
    Expenses: '$-100.00',
    'Crew pay (estimated from timesheets)': '$-60.00',
    'Net profit (before income tax)': '$477.68',
    'G1 Total sales (includes GST)': '$715',
    '1A GST on sales': '$65',
    '1B GST on purchases': '$10',
    'Net GST · to pay': '$55',
  };
  for (const [label, amount] of Object.entries(figures))
    await expect.poll(() => amountOf(phone, label), { message: label }).toBe(amount);
  await sees(phone, /^Mileage deduction: 13\.0 km/);
}

async function compareFiles(phone: Phone): Promise<void> {
  const bas = await savedBy(phone, button(phone, 'Export BAS workpapers (CSV)'));
  for (const line of [
    'G1,G1 Total sales (includes GST),715,715.00',
    '1A,1A GST on sales,65,65.00',
    '1B,1B GST on purchases,10,10.00',
    ',Net GST,55,55.00',
  ])
    expect(bas.split('\n')).toContain(line);
  expect((await exported(phone, 'Profit and loss')).split('\n')).toContain(
    'Net profit (before income tax),,,477.68',
  );
  // Before GST, GST, with GST, fee, and what arrived
  expect(totalsOf(await exported(phone, 'Income'), 5)).toEqual([65_000, 6500, 71_500, 1232, 70_268]);
  expect(await exported(phone, 'Expenses')).toContain(',Petrol,110.00,10.00,100.00,');
  // Only invoices, so without Dot's cash. Each is shown as it was paid, also Eve's.
  const invoices = await exported(phone, 'All invoices for my accountant');
  for (const invoice of [
    '"Ada Hill","Mowing","PAID",110.00,10.00,100.00,3.17,106.83,',
    '"Ben Cole","Hedging","PAID",220.00,20.00,200.00,5.04,214.96,',
    '"Cal Dunn","Gutters","PAID",330.00,30.00,300.00,0.00,330.00,',
    '"Eve Ford","Edging","REFUNDED",165.00,15.00,150.00,4.11,-4.11,',
  ])
    expect(invoices).toContain(invoice);
  expect(invoices.trim().split('\n')).toHaveLength(5);
}
