/*
 * Takes quotes and seasonal plans through the booking wizard, from the first draft to the jobs on
 * the run sheet. Before each test a business with clients to book is built and the owner's phone
 * opened; the helpers below read these shared variables, so they work only inside a test. Most
 * steps are taps, and the database and the mail outbox are then read to see what was really stored
 * and sent. Lost answers, failing reloads and a second phone check that nothing is booked twice.
 */
import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import { addBookingClients, type BookingClients, DAYS_UNTIL_SEASON } from './support/bookingClients.ts';
import { fromMenu, openClient, showSeasons } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, doubleTap, enter, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import { card, untilRunShown, stepDays } from './support/home.ts';
import { setUpGst, finish, sendBy, takeCards } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';
import {
  confirm,
  field,
  untilClosed,
  lockAt,
  pickClient,
  pickCrew,
  pickSamOn,
  tapNewJob,
  tap,
  typeService,
  wizard,
} from './support/wizard.ts';

const demo = freshDemo();
let sam: UsualBusiness;
let clients: BookingClients;
let phone: Phone;

// The order matters: the booking clients are added to the business just made, and the phone opens
// when they are already there.
beforeEach(async () => {
  sam = await usualBusiness(demo);
  clients = await addBookingClients(sam);
  phone = await sam.phoneOf('Sam');
});

/**
 * Dates are read as text so that they compare directly with sam.days.date(), and prices as
 * numbers. The order by date lets tests take the first or the last visit by its position.
 */
const jobsOf = (clientId: string) =>
  sam.query<{ day: string }>(
    `select *, scheduled_date::text as day, price::float from jobs
     where user_id = $1 and client_id = $2 order by scheduled_date`,
    clientId,
  );

const plansOf = (clientId: string) =>
  sam.query<{ id: string; total_visits: number }>(
    'select * from seasonal_plans where user_id = $1 and client_id = $2',
    clientId,
  );

/**
 * Sorted by number, so a quote made later in a test comes later in the list.
 */
const umasQuotes = () =>
  sam.query<{ id: string; share_token: string }>(
    'select *, total_amount::float from invoices where user_id = $1 and client_id = $2 order by invoice_number',
    clients.Uma,
  );

const mailsTo = (name: string) =>
  demo.backend.regions.AU.outbox.list().filter(({ to }) => to.includes(`${name}@clients.example`));

/**
 * Days are counted from today: weeklyFrom(3, 3) gives the dates 3, 10 and 17 days ahead.
 */
const weeklyFrom = (day: number, visits: number) =>
  Array.from({ length: visits }, (_, week) => sam.days.date(day + week * 7));

/** Stops at the question whether a site visit comes first. */
async function quoteDeckWash() {
  await tapNewJob(phone);
  await pickClient(phone, 'Uma');
  await typeService(phone, 'Deck wash', 400);
  await wizard(phone).getByRole('switch', { name: 'Quote only?' }).tap();
  await tap(phone, 'Next');
}

/** Stops at the review. */
async function planUmasSeason() {
  await openClient(phone, 'Uma');
  await button(phone, 'Start a seasonal for this client').tap();
  await field(phone, 'Duration').waitFor();
  await untilSheetsSettled(phone);
  await typeService(phone, 'Mowing', 45, 45);
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await pickSamOn(phone, sam.days.date(3));
  await tap(phone, 'Next');
  await tap(phone, /^~3 months/);
  await tap(phone, 'Review');
}

test('an accepted quote is booked once, though two phones take it', async () => {
  // A second phone of the same owner, with its own view of what is still open.
  const other = await sam.phoneOf('Sam');
  async function takeQuote(on: Phone, day: number) {
    await tapNewJob(on);
    await pickClient(on, 'Rae');
    await tap(on, /^Quote #1201/);
    expect(await wizard(on).innerText()).not.toContain('#1202');
    await field(on, 'Duration').fill('60');
    await tap(on, 'Next');
    await tap(on, 'Find slot');
    await pickSamOn(on, sam.days.date(day));
  }
  // Both phones are brought as far as the confirmation before either confirms. Each therefore
  // still takes the quote for unbooked, and the second can be stopped only at the moment of
  // saving.
  await takeQuote(phone, 2);
  await takeQuote(other, 3);

  await confirm(phone);
  await untilClosed(phone);
  await confirm(other);
  await sees(wizard(other), /^This quote is already booked for /);
  // toMatchObject also compares the length of a list, so the second phone's job on day 3 would
  // fail this.
  expect(await jobsOf(clients.Rae)).toMatchObject([
    { day: sam.days.date(2), service_type: 'Fence wash', price: 150, origin_quote_id: clients.quoteId },
  ]);
});

test('a quote is booked from its client’s page, also when a reload of that page fails meanwhile', async () => {
  await openClient(phone, 'Rae');
  await button(phone, 'Schedule').tap();
  await enter(field(phone, 'Duration'), '60');

  // Lets up to 99 reads of the clients fail, so that repeated attempts by the page do not succeed
  // by chance.
  demo.backend.faults.next({ path: /\/clients/, method: 'GET' }, { status: 500 }, { times: 99 });
  // A return to the app.
  await phone.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  // Retry on the page proves that the reload has failed. Only then is it worth asking whether the
  // open wizard kept its fields, and the faults are lifted so that the booking can go through.
  await phone.getByText('Retry').waitFor();
  demo.backend.faults.reset();
  expect(await field(phone, 'Description').inputValue()).toBe('Fence wash');
  expect(await field(phone, 'Duration').inputValue()).toBe('60');

  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await pickSamOn(phone, sam.days.date(2));
  await confirm(phone);
  await untilClosed(phone);
  await sees(phone, /Booked for \d+ \w+/);
  expect(await jobsOf(clients.Rae)).toMatchObject([{ price: 150, origin_quote_id: clients.quoteId }]);
});

test('a site visit comes first, and its quote waits as a draft', async () => {
  await quoteDeckWash();
  await tap(phone, '45 min');
  await tap(phone, /^Book a site visit/);
  await pickSamOn(phone, sam.days.date(3));
  // The visit belongs to the quote just made for this client, so the client can no longer be
  // exchanged.
  expect(await button(wizard(phone), 'Client: Uma').isDisabled()).toBe(true);
  await confirm(phone);
  await sees(wizard(phone), /^Site visit booked$/);
  await tap(phone, 'Done');
  await untilClosed(phone);

  // After a reload the run sheet has to come from stored data, not from what the wizard left on
  // the screen.
  await phone.reload();
  await untilRunShown(phone);
  await stepDays(phone, 3);
  await card(phone, 'Uma').getByTestId('site-visit-tag').waitFor();
  const quotes = await umasQuotes();
  expect(quotes).toMatchObject([{ invoice_number: 1203, status: 'draft', total_amount: 400 }]);
  // The visit itself costs nothing and points to its quote, while the quote keeps the 400. The 45
  // minutes are those tapped in the wizard.
  expect(await jobsOf(clients.Uma)).toMatchObject([
    { quote_visit_id: quotes[0]!.id, price: 0, duration_minutes: 45, notes: 'Site visit for quote #1203' },
  ]);
});

test('quotes take the next numbers, and stay drafts until they have gone out; the first asks about tax', async () => {
  await quoteDeckWash();
  // The second tap of a double tap must not choose anything on the next step or save a second
  // time; the numbers 1203 and 1204 below leave no room for an extra draft.
  await doubleTap(phone, button(wizard(phone), /^Send it now/));
  await tap(phone, "Save as draft (don't send)");
  // The question comes up because this test, unlike others here, does not call setUpGst first. The
  // second quote below goes out without being asked again.
  await sees(phone, 'Before your first invoice');
  await phone.getByRole('radio', { name: /^No/ }).tap();
  await button(phone, 'Save and continue').tap();
  await sees(wizard(phone), 'Quote saved!');
  await tap(phone, 'Done');
  await untilClosed(phone);

  await quoteDeckWash();
  await tap(phone, /^Send it now/);
  await tap(phone, /^Email/);
  await sees(wizard(phone), 'Deck wash has been sent to Uma.');
  const quotes = await umasQuotes();
  expect(quotes).toMatchObject([
    { invoice_number: 1203, status: 'draft' },
    { invoice_number: 1204, status: 'sent', sent_via: 'email' },
  ]);
  // Exactly one mail, with the token of the second quote: saving the draft has sent nothing.
  expect(mailsTo('uma')).toMatchObject([
    { body: expect.stringContaining(`/invoice?t=${quotes[1]!.share_token}`) },
  ]);
});

test('a quote goes by text, with its link', async () => {
  // An sms: address is handed to the phone and loads no page, so the browser's request to navigate
  // is what can be observed. Page.enable is needed for such events to be reported.
  const devtools = await phone.context().newCDPSession(phone);
  await devtools.send('Page.enable');
  // Listening starts long before the tap on SMS. The promise keeps the first address requested, so
  // it can be awaited twice below.
  const handedOver = new Promise<string>((resolve) =>
    devtools.once('Page.frameRequestedNavigation', ({ url }) => resolve(decodeURIComponent(url))),
  );
  await setUpGst(sam);
  await quoteDeckWash();
  await tap(phone, /^Send it now/);
  await tap(phone, '14 days');
  await tap(phone, /^SMS/);
  await sees(wizard(phone), /^Quote ready in your messages\. Tap Send there/);

  const quotes = await umasQuotes();
  expect(quotes).toMatchObject([{ status: 'sent', sent_via: 'sms', valid_days: 14 }]);
  expect(await handedOver).toMatch(/^sms:0412555901\?body=.*Uma/);
  expect(await handedOver).toContain(`/invoice?t=${quotes[0]!.share_token}`);
});

test('a new quote goes from the list of quotes on to its review, and is pending once it is sent', async () => {
  await setUpGst(sam);
  await fromMenu(phone, /^Quotes/);
  await button(phone, 'New quote').tap();
  await pickClient(phone, 'Uma');
  await typeService(phone, 'Deck wash', 400);
  await tap(phone, 'Next');
  await tap(phone, /^Send it now/);
  // The pattern refuses a label that goes on with " +", so a button offering email together with
  // something else is not taken by mistake.
  await sendBy(phone, /^Email(?! \+)/);
  await finish(phone, /^Quote sent/i);

  await sees(phone, 'Pending (1)');
  expect(await umasQuotes()).toMatchObject([{ invoice_number: 1203, status: 'sent' }]);
  expect(mailsTo('uma')).toHaveLength(1);
});

test('from the list, an expired quote is sent again, a draft voided with its site visit, an accepted one booked', async () => {
  // The id is chosen here so that the site visit below can refer to the draft without reading it
  // back first.
  const draftId = randomUUID();
  const user_id = sam.ids.Sam;
  const quoteFor = (client_id: string, description: string) => ({
    user_id,
    client_id,
    type: 'quote' as const,
    share_token: randomUUID().replaceAll('-', ''),
    items: [{ description, price: 200 }],
    total_amount: 200,
  });
  // The status stays "sent"; it is the date of yesterday that makes the list call this quote
  // expired.
  const expired = { status: 'sent', valid_days: 14, valid_until: sam.days.date(-1) } as const;
  await sam.add('invoices', [{ ...quoteFor(clients.Uma, 'Deck wash'), ...expired, invoice_number: 1203 }]);
  await sam.add('invoices', [
    { ...quoteFor(clients.Wes, 'New lawn'), id: draftId, status: 'draft', invoice_number: 1204 },
  ]);
  const visit = { service_type: 'Site visit', price: 0, duration_minutes: 30, quote_visit_id: draftId };
  await sam.add('jobs', [{ ...visit, user_id, client_id: clients.Wes, scheduled_date: sam.days.date(3) }]);

  await setUpGst(sam);
  await fromMenu(phone, /^Quotes/);
  await button(phone, /Deck wash.*Expired/).tap();
  await button(phone, 'Resend with a new date').tap();
  await button(sheet(phone), 'Resend').tap();
  await sees(phone, /^Sent again\. Valid until /);
  await button(phone, /Deck wash.*Valid until/).waitFor();
  expect(mailsTo('uma')).toHaveLength(1);

  await button(phone, /New lawn.*Site visit/).tap();
  await button(phone, 'Void Quote').tap();
  await button(phone, 'Remove both').tap();
  await sees(phone, 'Voided (1)');
  // Jobs come sorted by date, so the visit three days ahead is the last one. It is archived, not
  // deleted, and keeps its link to the voided quote.
  expect((await jobsOf(clients.Wes)).at(-1)).toMatchObject({ ...visit, archived: true });

  await button(phone, 'Schedule').tap();
  await enter(field(phone, 'Duration'), '60');
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await pickSamOn(phone, sam.days.date(2));
  await confirm(phone);
  await untilClosed(phone);
  await button(phone, 'Back').tap();
  await button(phone, /Fence wash.*Booked for /).waitFor();
  // Asked after the row already reads as booked, because count() would not wait for the button to
  // go.
  expect(await button(phone, 'Schedule').count()).toBe(0);
});

test('a season whose answer got lost is found again, and not booked twice', async () => {
  await setUpGst(sam);
  // A fortnightly series for the same client and service, there to make the wizard ask before a
  // second one is added.
  await sam.add('jobs', [
    {
      user_id: sam.ids.Sam,
      client_id: clients.Uma,
      service_type: 'Mowing',
      price: 60,
      duration_minutes: 45,
      scheduled_date: sam.days.date(2),
      frequency: 'Fortnightly',
    },
  ]);
  await planUmasSeason();
  await sees(wizard(phone), /^Uma already has fortnightly Mowing/);
  expect(await button(wizard(phone), 'Send for approval').isDisabled()).toBe(true);
  await tap(phone, 'Add another series');

  // The season is stored, but the answer is lost on every try, up to 99 times. The wizard cannot
  // know the result and has to offer a check instead of booking anew.
  demo.backend.faults.next({ path: /create_seasonal_booking/, method: 'POST' }, 'lost-answer', { times: 99 });
  await tap(phone, 'They’ve agreed, book it now');
  await sees(phone, 'No payment details on the monthly bills');
  await button(phone, 'Continue').tap();
  await sees(wizard(phone), 'Finish checking your booking');
  // A trial tap waits until the button could be tapped, but does not tap it. The faults can thus
  // be lifted before the real check is sent.
  await button(wizard(phone), 'Check booking').tap({ trial: true });
  demo.backend.faults.reset();
  await tap(phone, 'Check booking');
  await sees(phone, /^Your monthly booking for .+ is saved on the run sheet\.$/);

  const plans = await plansOf(clients.Uma);
  expect(plans).toMatchObject([{ visit_price_cents: 4500, frequency: 'Weekly' }]);
  const { id, total_visits } = plans[0]!;
  // Three months last 89 to 92 days and 13 weeks are 91, so the day on which the test runs decides
  // whether a fourteenth visit fits.
  expect(total_visits).toBeOneOf([13, 14]);
  const visits = await sam.query<{ day: string }>(
    'select scheduled_date::text as day from jobs where user_id = $1 and seasonal_plan_id = $2 order by 1',
    id,
  );
  // The number of visits comes from the plan, and every date is compared: day 3, then 10, 17 and
  // so on. A season booked twice would show each date twice, or a second plan above.
  expect(visits.map(({ day }) => day)).toEqual(weeklyFrom(3, total_visits));
});

test('an accepted season begins on the agreed day, and at another time only when that is meant', async () => {
  await takeCards(sam);
  await showSeasons(phone);
  await sees(phone, 'Needs you (1)');
  await button(phone, 'Book first visit').tap();
  await pickCrew(phone);
  await sees(wizard(phone), /^Agreed first visit$/i);
  expect(await button(wizard(phone), /^Next month$/i).count()).toBe(0);
  await tap(phone, 'Next');

  const otherTime = button(wizard(phone), /Book at ~07:/);
  await otherTime.waitFor();
  // Read after the offer of another time has appeared. While the agreed time is not met, the plain
  // confirmation stays closed, and locking 09:00 opens it again.
  expect(await button(wizard(phone), 'Confirm Booking').isDisabled()).toBe(true);
  await lockAt(phone, '09:00');
  await otherTime.waitFor({ state: 'detached' });
  await confirm(phone);
  await untilClosed(phone);
  await sees(phone, 'Active (2)');
  // Nothing needs the owner any more, and no badge says otherwise.
  await button(phone, 'Seasonal').waitFor();

  const plans = await plansOf(clients.Rae);
  const visits = await jobsOf(clients.Rae);
  expect(plans).toHaveLength(1);
  // Ten visits, one a week from the agreed first day, each at 45 and tied to the one plan.
  expect(visits).toMatchObject(
    weeklyFrom(DAYS_UNTIL_SEASON, 10).map((day) => ({ day, price: 45, seasonal_plan_id: plans[0]!.id })),
  );
  expect(visits[0]).toMatchObject({ fixed_start_time: '09:00', origin_quote_id: clients.offerId });
});

test('more work for a sent invoice is done once, and billed to it', async () => {
  const [invoice] = await sam.query<{ id: string }>(
    'select id from invoices where user_id = $1 and invoice_number = 1041',
  );
  // Describes work that is done and already on the invoice, and serves twice: to seed the job, and
  // at the end to show that adding more work left it unchanged.
  const billed = { status: 'completed', payment_status: 'invoiced', invoice_id: invoice!.id } as const;
  await sam.add('jobs', [
    {
      ...billed,
      user_id: sam.ids.Sam,
      client_id: sam.clientId('Fay'),
      service_type: 'Weeding',
      price: 80,
      duration_minutes: 30,
      scheduled_date: sam.days.date(-9),
    },
  ]);
  await openClient(phone, 'Fay');
  await button(phone, 'HISTORY (1)').tap();
  await button(phone, /Weeding/).tap();
  await button(phone, 'Add More Work').tap();
  // Mowing is usually repeated each fortnight, but this visit stays single.
  await tap(phone, 'Mowing');
  await tap(phone, 'Next');
  await pickSamOn(phone, sam.days.date(2));
  await confirm(phone);
  await untilClosed(phone);

  await sees(phone, 'Next visit');
  // Sorted by date, so the old job of nine days ago comes first. The new one names the invoice it
  // will be billed to, and its frequency is null because it does not repeat.
  expect(await jobsOf(sam.clientId('Fay'))).toMatchObject([
    billed,
    { day: sam.days.date(2), frequency: null, bill_to_invoice_id: invoice!.id },
  ]);
});
