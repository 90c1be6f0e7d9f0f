/*
 * Checks sending from the store down to the database: a test adds clients and visits, opens a
 * composer, calls the send functions, and reads the result lines, rows, requests or opened links.
 * Dialogs are answered by `agrees` and kept in `asked`, which both start anew for each test.
 * Faults set on the backend stand for lost, odd or refused answers. The three groups cover texts
 * by the server, texts through the phone, and e-mails.
 */
import { Temporal } from 'temporal-polyfill';
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { composerPhone, inDays, ZONE } from '../../../tests/support/composer.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { addBillingColumns, addRental } from '../../../tests/support/properties.ts';
import { aBookingMail, aJob } from '../../../tests/support/records.ts';
import { __registerDialogHost, type DialogRequest } from '@/core/dialogs';
import { pause } from '@/core/net';
import { localizedDay } from '@/i18n/dates';
import { nowIn } from '@/core/clock';
import { readQueuedEmails, readTextHandoffs } from '../notify/deviceHistory';
import { fetchServerSmsStatus } from '../serverSms';
import { loadComposerData } from './load';
import { chooseTemplate } from './moves';
import { resultLines } from './resultLines';
import { openPropertyEmail, sendEmail } from './sendEmail';
import { openNextText, sendServerTexts } from './sendTexts';
import { planFor, serverRouteOf } from './serverRoute';
import type { ComposerOptions, ComposerStore } from './types';

vi.mock('@/platform/appState', () => ({ getAppState: () => 'active', onAppStateChange: () => () => {} }));
vi.mock('@/clients/properties/billingSwitch', () => ({ PROPERTY_BILLING_ENABLED: true }));

const backend = freshBackend();
const phone = composerPhone(backend);

const SEND_TEXT = { method: 'POST', path: '/functions/v1/sms-send' };
const BOOKING_MAILS = { method: 'POST', path: '/functions/v1/batch-notify' };
const FREE_MAILS = { method: 'POST', path: '/functions/v1/send-bulk-email' };

beforeAll(() => addBillingColumns(backend));

let asked: DialogRequest[];
let agrees: boolean;
beforeEach(() => {
  [asked, agrees] = [[], true];
  // The answer comes at once, without a screen; a test declines by setting `agrees` to false
  // before it sends.
  __registerDialogHost(async (request) => {
    asked.push(request);
    return agrees;
  });
});

function outcomeOf(store: ComposerStore): string[] | undefined {
  const { result, clientsById } = store.get();
  return result ? resultLines(result, clientsById).map(({ text }) => text) : undefined;
}

describe('texts by the server', () => {
  const textsTo = ({ id }: { id: string }) =>
    phone.query('select status, send_after from sms_messages where client_id = $1', id);

  async function bookingTexts(options: ComposerOptions = { defaultAudience: 'week' }) {
    const store = await phone.open({ initialChannel: 'text', ...options });
    chooseTemplate(store, 'bookingConfirmText');
    return { store, status: (await fetchServerSmsStatus(true))! };
  }

  test('each goes 24 hours before its own visit, or now, and a double tap sends once', async () => {
    // The four clients stand for four ends: scheduled, sent at once, refused as no mobile number,
    // and no phone at all. Three have a number, hence "Schedule 3 texts".
    const later = await phone.client({}, { scheduled_date: inDays(3), fixed_start_time: '10:00' });
    await phone.client({}, { scheduled_date: inDays(0) });
    await phone.client({ phone: '02 9555 0100' }, { scheduled_date: inDays(3) });
    await phone.client({ phone: null }, { scheduled_date: inDays(3) });
    const { store, status } = await bookingTexts();
    store.set({ sendLater: 'before24' });

    // The first call sets `sending` before it waits, so the second returns. The third, below, runs
    // when the result is already shown. One dialog in `asked` proves that neither got further.
    await Promise.all([sendServerTexts(store, status), sendServerTexts(store, status)]);
    await sendServerTexts(store, status);
    expect(asked).toMatchObject([{ title: 'Schedule texts?', confirmText: 'Schedule 3 texts' }]);
    expect(outcomeOf(store)).toEqual([
      '1 text sent.',
      expect.stringContaining('1 text scheduled.'),
      '1 not sent: no Australian mobile number',
      '1 could not be reached',
    ]);
    const [text, ...more] = await textsTo(later);
    // Ten o'clock in three days less 24 hours is ten o'clock in two days; the empty `more` rules
    // out a second row for this client.
    expect([new Date(text.send_after), more]).toEqual([new Date(`${inDays(2)}T10:00+10:00`), []]);
  });

  test('without a network nothing is sent, and it can be tried again', async () => {
    const client = await phone.client({}, { scheduled_date: inDays(1) });
    const { store, status } = await bookingTexts();
    const network = setOnline(false);
    // The network check comes after the dialog and puts the store back to `ready`, so the same
    // store can send below once the network returns.
    await sendServerTexts(store, status);
    await sendEmail(store);
    expect(store.get()).toMatchObject({ error: expect.stringMatching(/needs internet/), result: null });
    network.mockRestore();
    await sendServerTexts(store, status);
    expect(await textsTo(client)).toHaveLength(1);
  });

  test('a text whose answers were both lost is not called failed', async () => {
    const client = await phone.client({}, { scheduled_date: inDays(1) });
    const { store, status } = await bookingTexts();
    // The backend takes the request but the answer is lost each time, so the sender can't know
    // whether the text went. The single row below shows that it arrived, once.
    backend.faults.next(SEND_TEXT, 'lost-answer', { times: Infinity });
    await sendServerTexts(store, status);
    expect(outcomeOf(store)).toEqual([
      expect.stringContaining('It may have been sent: check before sending again'),
    ]);
    expect(await textsTo(client)).toHaveLength(1);
  });

  test('nothing goes before the visits are loaded, short of credits, when declined, or without a visit', async () => {
    const client = await phone.client({}, { scheduled_date: inDays(-1) });
    const { store, status } = await bookingTexts({ clientId: client.id });
    // The load sets `loading` before it first waits, so the send that starts right after it sees a
    // store that is still loading.
    await Promise.all([loadComposerData(store), sendServerTexts(store, status)]);
    await sendServerTexts(store, { ...status, usage: { ...status.usage, left: 0 } });
    agrees = false;
    await sendServerTexts(store, status);
    // The two earlier attempts stopped before the dialog; the one that was declined is the one
    // that asked.
    expect([asked.length, outcomeOf(store)]).toEqual([1, undefined]);

    agrees = true;
    await sendServerTexts(store, status);
    expect(outcomeOf(store)).toEqual(['1 not sent: no booking for this client in the list']);
    expect(backend.faults.requests(SEND_TEXT)).toEqual([]);
  });

  test('"on my way" names no time that has passed, and is not sent for a business in the US', async () => {
    const today = inDays(0);
    const { id } = await phone.client({}, { scheduled_date: today, fixed_start_time: '10:00' });
    const { store, status } = await bookingTexts({ clientId: id });
    chooseTemplate(store, 'onWay');
    function etaAt(time: string) {
      setClock(`${today}T${time}[${ZONE}]`, 'UTC');
      return planFor(store.get(), 'on_my_way', id, nowIn(ZONE))?.request.eta;
    }
    // The visit starts at 10:00: half an hour before, that time is named; half an hour after,
    // there is none.
    expect([etaAt('09:30'), etaAt('10:30')]).toEqual(['10:00', null]);
    expect(serverRouteOf(store.get(), status, nowIn(ZONE))).not.toBeNull();
    expect(serverRouteOf(store.get(), { ...status, country: 'US' }, nowIn(ZONE))).toBeNull();
  });

  test('of a visit later today the ready text tells, not "heading to you now"', async () => {
    const today = inDays(0);
    const { id, jobIds } = await phone.client({}, { scheduled_date: today });
    const onWayVisit = { id: jobIds[0]!, eta: '15:00' };
    const { store, status } = await bookingTexts({ clientId: id, onWayText: 'See you at three', onWayVisit });
    chooseTemplate(store, 'onWay');
    function templateAt(time: string) {
      setClock(`${today}T${time}[${ZONE}]`, 'UTC');
      return serverRouteOf(store.get(), status, nowIn(ZONE))?.template;
    }
    // With the visit at 15:00, a full hour ahead gives no server template, and 59 minutes ahead
    // gives one.
    expect([templateAt('14:00'), templateAt('14:01')]).toEqual([undefined, 'on_my_way']);
  });

  test('"on my way" on a run that is behind names the time on the card, or none', async () => {
    const today = inDays(0);
    // Other visits of today would shift the times of the run, so just the three stops added below
    // stay in it.
    await phone.query('update jobs set archived = true');
    // Home and clients share one place, so travel adds little or nothing: from 07:30, with two
    // hours for the first stop, the second falls at about 09:30.
    await phone.query(`update profiles set default_start_time = '07:30', home_lat = -27.5, home_lng = 153`);
    const stop = (sort_order: number) => ({ scheduled_date: today, duration_minutes: 120, sort_order });
    const place = { lat: -27.5, lng: 153 };
    const first = await phone.client(place, stop(1), stop(3));
    const second = await phone.client(place, stop(2));
    async function requestAt(time: string, options: ComposerOptions & { clientId: string }) {
      const store = await phone.open(options);
      const now = Temporal.ZonedDateTime.from(`${today}T${time}[${ZONE}]`);
      return planFor(store.get(), 'on_my_way', options.clientId, now)?.request;
    }

    expect((await requestAt('07:00', { clientId: second.id }))?.eta).toMatch(/^09:/);
    // At 09:00 the first two-hour stop is still open, so 09:30 can no longer be kept, and no time
    // is given instead of a wrong one.
    expect((await requestAt('09:00', { clientId: second.id }))?.eta).toBeNull();
    // This client has two stops in the run, so the visit on the card has to settle which one is
    // meant, and its time is used as it is.
    for (const id of first.jobIds) {
      const card = { clientId: first.id, onWayVisit: { id, eta: '12:08' } };
      expect(await requestAt('09:00', card)).toMatchObject({ jobId: id, eta: '12:08' });
    }
  });
});

describe('texts through the phone', () => {
  test('each client gets a text about their own visit, until the user types one for all', async () => {
    const ada = await phone.client({ name: 'Ada Fern' }, { scheduled_date: inDays(2) });
    // The later visit is added first, so taking the first one added would name the wrong day; the
    // text must name the one in four days.
    const bea = await phone.client(
      { name: 'Bea Oak' },
      { scheduled_date: inDays(5) },
      { scheduled_date: inDays(4) },
    );
    const cal = await phone.client({ name: 'Cal' }, { scheduled_date: inDays(1) });
    const store = await phone.open({ defaultAudience: 'week', initialChannel: 'text' });
    chooseTemplate(store, 'bookingConfirmText');

    // This is not awaited: the call is still waiting for the texting app when the second tap
    // comes.
    const opening = openNextText(store);
    await vi.waitFor(() => expect(phone.opened).toHaveLength(1));
    // The texting app can take a moment to appear, and the user taps again.
    await pause(100);
    // The store is still `sending`, so this tap opens nothing, and Bea's text isn't skipped.
    await openNextText(store);
    await opening;
    expect(phone.opened).toHaveLength(1);
    await openNextText(store);
    store.set({ body: ' See you soon ', isTyped: true });
    await openNextText(store);
    expect(phone.opened).toEqual([
      expect.stringMatching(`^sms:${ada.phone}.*Ada.* on ${localizedDay(inDays(2))}`),
      expect.stringMatching(`^sms:${bea.phone}.*Bea.* on ${localizedDay(inDays(4))}`),
      `sms:${cal.phone}?body=See you soon`,
    ]);
    expect([asked.length, outcomeOf(store)]).toEqual([1, ['3 text messages opened']]);
    expect(await readTextHandoffs(cal.id)).toMatchObject([{ body: 'See you soon' }]);
  });

  test("a property's own number is used, and none while it can't be read", async () => {
    const client = await phone.client({});
    const phones = [{ label: null, phone: '0499000111', is_default: true, use_whatsapp: true }];
    const property = await addRental(backend, { client_id: client.id });
    await phone.query(
      'update client_properties set phones = $1 where id = $2',
      JSON.stringify(phones),
      property.id,
    );
    const options = {
      clientId: client.id,
      knownContact: client,
      propertyId: property.id,
      initialChannel: 'text',
    } as const;

    // While the property can't be read, the load fails and the client counts as having no address,
    // even though their own number is known.
    const fault = backend.faults.next(
      { path: '/rest/v1/client_properties' },
      { status: 500 },
      { times: Infinity },
    );
    await openNextText(await phone.open(options));
    expect(phone.opened).toEqual([]);
    fault.release();
    await openNextText(await phone.open(options));
    // The property's number is marked for WhatsApp, hence this link; `\d*` leaves room for the
    // country code.
    expect(phone.opened).toEqual([expect.stringMatching(/wa\.me\/\d*499000111/)]);
  });
});

describe('e-mails', () => {
  test('booking notices go for the visits not yet told of, and a repeat is asked for', async () => {
    const next = { scheduled_date: inDays(1) };
    const ada = await phone.client({}, next, next, { scheduled_date: inDays(6) });
    const visits = ada.jobIds.map((id) => ({ ...next, id, user_id: ada.user_id, client_id: ada.id }));
    const [told, bounced] = visits.map((visit) => aBookingMail(visit));
    // The queued e-mail counts as having told the client, the bounced one doesn't. That leaves the
    // second and third visits: two e-mails, one client.
    await backend.insert('email_queue', [told!, { ...bounced!, status: 'bounced' }]);
    // Day 7 lies just past the week, so this client is neither written to nor counted as
    // unreachable.
    await phone.client({}, { scheduled_date: inDays(7) });
    await phone.client({ email: null }, { scheduled_date: inDays(1) });
    const store = await phone.open({ defaultAudience: 'week' });
    await sendEmail(store);
    expect(asked).toMatchObject([{ message: 'Queue 2 separate booking emails for 1 client now?' }]);
    expect(outcomeOf(store)).toEqual(['2 emails queued', '1 could not be reached']);

    const again = await phone.open({ defaultAudience: 'week' });
    // This visit's e-mail was queued a moment ago. `includeNotified` brings it back among the
    // candidates, and the backend then turns it down as too recent.
    again.set({ includeNotified: true, selectedJobIds: new Set([ada.jobIds[2]!]) });
    await sendEmail(again);
    expect(asked[1]?.message).toContain('Some selected visits were notified before');
    expect(outcomeOf(again)).toEqual([
      '0 emails queued',
      expect.stringContaining('1 visit was notified recently'),
    ]);
  });

  test('of 1,200 moved visits, a batch without a clear answer is unconfirmed and the others still go', async () => {
    const { id: client_id } = await phone.client({});
    // Batches hold 500 visits, so 1,200 make requests of 500, 500 and 200.
    const jobs = Array.from({ length: 1200 }, () => aJob({ client_id }));
    await backend.insert('jobs', jobs);
    // No client is picked by hand: in a reschedule, the load picks the clients of the moved
    // visits.
    const store = await phone.open({
      defaultAudience: 'picked',
      isReschedule: true,
      jobIds: jobs.map(({ id }) => id),
    });
    const answers = (queued: number) => ({ status: 200, body: { success: true, queued } });
    const reschedule = { ...BOOKING_MAILS, body: '"isReschedule":true' };
    // 501 queued of 500 is impossible, so the batch counts as unconfirmed. The next, 498 of 500,
    // leaves 2 not queued, and the last is complete: 498 + 200 = 698.
    backend.faults.next(reschedule, answers(501));
    backend.faults.next(reschedule, answers(498));
    backend.faults.next(reschedule, answers(200));
    await sendEmail(store);
    expect(store.get().result).toMatchObject({ unconfirmed: 500, queued: 698, notQueued: 2 });
  });

  test("a property with its own contact stops the booking notices, and is written to by the phone's app", async () => {
    const client = await phone.client({});
    const emails = [{ label: null, email: 'tenant@mail.example', is_default: true }];
    const { id: property_id } = await addRental(backend, { client_id: client.id });
    await phone.query(
      'update client_properties set emails = $1 where id = $2',
      JSON.stringify(emails),
      property_id,
    );
    await backend.insert('jobs', [aJob({ client_id: client.id, property_id, scheduled_date: inDays(0) })]);
    const group = await phone.open({ defaultAudience: 'today' });
    // One visit at such a property stops the whole group, and the store goes back to `ready`.
    await sendEmail(group);
    expect(group.get()).toMatchObject({
      send: 'ready',
      error: expect.stringContaining('separate property contact'),
    });

    const one = await phone.open({ clientId: client.id, propertyId: property_id });
    one.set({ body: 'Gate?' });
    // Needing the mail app empties the recipients, so this does nothing, as the empty list of
    // requests at the end shows.
    await sendEmail(one);
    await openPropertyEmail(one);
    expect(phone.opened).toEqual(['mailto:tenant@mail.example?subject=Update from Fern & Co&body=Gate?']);
    expect(backend.faults.requests({ path: /^\/functions/ })).toEqual([]);
  });

  test('a free message is noted on the phone only once it is queued, and one opening sends once', async () => {
    const ada = await phone.client({ name: 'Ada' });
    await phone.client({ name: 'Bea' });
    async function sendToAll() {
      const store = await phone.open({ defaultAudience: 'all' });
      chooseTemplate(store, 'holiday');
      await sendEmail(store);
      // The second call finds a store that has already sent, so eight calls make the four requests
      // counted at the end.
      await sendEmail(store);
      return outcomeOf(store);
    }
    // Success without a count leaves open what was queued, so the result is unconfirmed; the
    // refusal below is a clear no.
    backend.faults.next(FREE_MAILS, { status: 200, body: { success: true } });
    expect(await sendToAll()).toEqual([expect.stringMatching(/could not be confirmed.*\n.*: Ada, Bea$/)]);
    backend.faults.next(FREE_MAILS, { status: 400, body: { success: false, code: 'rate_limit' } });
    expect(await sendToAll()).toEqual(['2 emails not sent: Ada, Bea.']);
    expect(await readQueuedEmails(ada.id)).toEqual([]);

    expect(await sendToAll()).toEqual(['2 emails queued']);
    // The same words go to the backend once more, and the result says that both clients had them;
    // the phone's history keeps one entry.
    expect(await sendToAll()).toEqual([expect.stringContaining('2 clients had these very words')]);
    expect(await readQueuedEmails(ada.id)).toHaveLength(1);
    expect(backend.faults.requests(FREE_MAILS)).toHaveLength(4);
  });

  test("a client who has unsubscribed is left out of the business's own words, and of no booking notice", async () => {
    const day = { scheduled_date: inDays(0) };
    const ada = await phone.client({ name: 'Ada' }, day);
    await phone.client({ name: 'Bea' }, day);
    await phone.query(
      'insert into unsubscribe_links (user_id, email, stopped_at) values ($1, $2, now())',
      ada.user_id,
      ada.email,
    );
    const store = await phone.open({ defaultAudience: 'today' });
    const reached = () =>
      store
        .get()
        .recipients.map(({ name }) => name)
        .toSorted();
    expect([store.get().template, reached()]).toEqual(['booking', ['Ada', 'Bea']]);
    // This template is in the business's own words, so Ada moves from the recipients to the
    // unsubscribed.
    chooseTemplate(store, 'holiday');
    expect(reached()).toEqual(['Bea']);
    expect(store.get().unsubscribed).toMatchObject([{ name: 'Ada' }]);
    // A changed day is about a visit, and Ada has one, so she counts among the recipients again:
    // two e-mails wait below.
    chooseTemplate(store, 'changeDay');
    // A new business that has used up today's e-mails
    await phone.query('update profiles set stripe_onboarded = false');
    const hits = `insert into rate_hits (kind, subject, times) values ('newcomer_mail', private.mailbox_of($1), 200)`;
    await phone.query(hits, ada.user_id);
    await sendEmail(store);
    expect(outcomeOf(store)).toEqual([expect.stringMatching(/^2 emails are waiting.*tomorrow/)]);

    // Ada has unsubscribed, but the owner's own mail app can still answer her.
    const answer = await phone.open({ clientId: ada.id });
    answer.set({ body: 'Yes, at nine' });
    expect(answer.get().recipients).toEqual([]);
    await openPropertyEmail(answer);
    expect(phone.opened.at(-1)).toMatch(`mailto:${ada.email}?subject=`);
  });
});
