/*
 * Runs the sending of notices against a test backend, from loading the visits or clients to the
 * counts the user sees. Tests add records, line up faults for the next matching requests, then
 * call `send` or `wentOut` and compare the outcome with what the database holds. The backend is
 * shared, so rows and profile settings of earlier tests can matter, and some tests clear or filter
 * them first.
 */
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { composerPhone, inDays } from '../../../tests/support/composer.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { zoneAt } from '../../../tests/support/sms.ts';
import { getBusinessToday } from '@/core/businessDay';
import { nowIn } from '@/core/clock';
import { readQueuedEmails, readTextHandoffs } from './deviceHistory';
import { loadNotify } from './loadNotify';
import { retryUnsentEmails, type NoticePlan, openPhoneText, sendNotices } from './sendNotices';

const backend = freshBackend();
const phone = composerPhone(backend);

const SEND_TEXT = { method: 'POST', path: '/functions/v1/sms-send' };
const BOOKING_MAILS = { method: 'POST', path: '/functions/v1/batch-notify' };
const FREE_MAILS = { method: 'POST', path: '/functions/v1/send-bulk-email' };
const answer = (body: object, status = 200) => ({ status, body });

/** Sends notices of all listed visits. Unless `plan` says otherwise, the backend texts them now. */
async function send(plan: Partial<NoticePlan>) {
  // Loaded anew on each call, so visits and profile settings that a test has just written are
  // seen.
  const { visits, profile } = await loadNotify({
    businessId: people.owner.id,
    clientsMode: false,
    today: getBusinessToday(),
  });
  // The order of the spreads matters: the profile supplies the business's zone, name and wordings,
  // and `plan` comes last so that a test can replace any of them.
  return sendNotices({
    visits,
    clients: [],
    kind: 'booking',
    choice: 'now',
    picked: null,
    channel: 'sms',
    isServerRoute: true,
    ownWords: '',
    ...profile!,
    ...plan,
  });
}

/**
 * Leaves out zeros, false and null, so an exact comparison also proves that nothing else happened.
 * Refusals are held in a Map by reason and are merged in as plain keys.
 */
const wentOut = async (plan: Partial<NoticePlan>) => {
  const { outcome } = await send(plan);
  const { textsRefused, ...counts } = outcome;
  const happened = Object.entries(counts).filter(([, value]) => value);
  return { ...Object.fromEntries(happened), ...Object.fromEntries(textsRefused) };
};

// A day before the first visit is still ahead, so its text is scheduled. For today's visit that
// time has passed, so its text goes at once. The no_phone count is a reason returned by
// sendServerText, as planning yields no such reason.
test('each text goes at the time of its own visit, and what went wrong is counted by its reason', async () => {
  const day = { scheduled_date: inDays(3), fixed_start_time: '10:00' };
  const ada = await phone.client({}, day, { scheduled_date: inDays(0), fixed_start_time: '07:00' });
  await phone.client({ phone: '02 9555 0100' }, day);
  await phone.client({ phone: null }, day);
  expect(await wentOut({ choice: 'before24' })).toEqual({ textsScheduled: 1, textsSent: 1, no_phone: 1 });
  const texts = await phone.query(
    'select send_after from sms_messages where client_id = $1 and send_after is not null',
    ada.id,
  );
  expect(texts).toEqual([{ send_after: new Date(`${inDays(2)}T10:00+10:00`) }]);

  // Tomorrow at 9 is too late for today's visit. The refusal is counted even though e-mail is the
  // chosen channel, because planning comes before the channels are handled.
  const picked = { day: inDays(1), time: '9' };
  expect(await wentOut({ choice: 'pick', picked, channel: 'email', isServerRoute: false })).toMatchObject({
    after_visit: 1,
  });
});

test('a text whose answers were both lost may have gone, and the next one still goes', async () => {
  await phone.client({}, { scheduled_date: inDays(1) });
  await phone.client({}, { scheduled_date: inDays(2) });
  // Both faults hit the first text, whose outcome stays unconfirmed. The second text then gets a
  // normal answer.
  backend.faults.next(SEND_TEXT, 'lost-answer', { times: 2 });
  expect(await wentOut({ kind: 'reschedule' })).toEqual({ unconfirmed: 1, textsSent: 1 });
  // Two rows show that the unconfirmed text did reach the backend, and that asking again did not
  // store it twice.
  expect(
    await phone.query('select 1 from sms_messages where template = $1', 'booking_reschedule'),
  ).toHaveLength(2);
});

// The test needs daytime in the zone, because at night a planned time would move to the next
// morning.
test('a time that comes while the messages before it go out is no longer asked for', async () => {
  const zone = zoneAt(12);
  const visitIn = (minutes: number) => {
    const time = nowIn(zone).add({ minutes });
    return {
      scheduled_date: time.toPlainDate().toString(),
      fixed_start_time: time.toPlainTime().toString().slice(0, 5),
    };
  };
  // A day before the first visit was an hour ago, so its text goes now and comes first. The second
  // is due in 3 to 4 minutes, as the seconds are cut off, which is still more than the 2 minutes
  // that planning demands.
  await phone.client({}, visitIn(23 * 60), visitIn(24 * 60 + 4));
  const stalled = backend.faults.next(SEND_TEXT, 'stall');
  const sent = wentOut({ choice: 'before24', channel: 'both', zone });
  // Once the first request has arrived, all visits are planned. Moving the clock sooner could
  // change the plan itself instead of letting a planned time pass.
  await vi.waitFor(() => expect(backend.faults.requests(SEND_TEXT)).toHaveLength(1));
  setClock(nowIn(zone).add({ minutes: 5 }).toString());
  stalled.release();
  // After 5 minutes the second time has passed, so sendAfterOf gives null. Neither its text nor
  // the e-mails ask for a time, and nothing counts as scheduled.
  expect(await sent).toEqual({ textsSent: 2, emailsQueued: 2 });
});

test('1,200 booking e-mails go in three batches, and what became of each is counted', async () => {
  // All of them end up with the same send time: without a start time 08:00 is assumed, and a day
  // before 06:00 is at night, which moves to 08:00.
  const visits = Array.from({ length: 1200 }, (_, index) => ({
    scheduled_date: inDays(3),
    ...(index === 0 && { fixed_start_time: '06:00' }),
  }));
  await phone.client({}, ...visits);
  // Matches only requests that carry send times, so the answers below are used up only if each
  // batch asks for them.
  const timed = { ...BOOKING_MAILS, body: '"sendAfter"' };
  backend.faults.next(timed, answer({ success: true, queued: 497, scheduled: 400 }));
  backend.faults.next(timed, answer({ error: 'bad_send_time' }, 400));
  backend.faults.next(timed, answer({ success: true, queued: 200 }));
  // The batches hold 500, 500 and 200. The first leaves 3 of its 500 unqueued and the second is
  // refused whole, which makes 503. The third answer has no `scheduled` although times were asked
  // for, so its e-mails count as gone now.
  expect(await wentOut({ channel: 'email', choice: 'before24' })).toEqual({
    emailsQueued: 697,
    emailsScheduled: 400,
    emailsNotQueued: 503,
    emailsBadTime: true,
    emailsWentNow: true,
  });

  // Neither an internal error nor a lost answer tells whether the e-mails were queued, so both
  // batches of 500 count as unknown, not as refused.
  backend.faults.next(BOOKING_MAILS, answer({ success: false, code: 'internal_error' }, 500));
  backend.faults.next(BOOKING_MAILS, 'lost-answer');
  backend.faults.next(BOOKING_MAILS, answer({ success: true, queued: 200, scheduled: 0 }));
  expect(await wentOut({ channel: 'email' })).toEqual({ emailsUnknown: 1000, emailsQueued: 200 });
});

test('own words reach a client with two visits once, by each channel', async () => {
  // Notices of earlier tests would use up what a new business may mail today.
  await phone.query('truncate email_queue');
  const days = [{ scheduled_date: inDays(1) }, { scheduled_date: inDays(2) }];
  const ada = await phone.client({ use_whatsapp: true }, ...days);
  const bea = await phone.client({ email: null }, ...days);
  // Own words have no backend template, so they become texts for the phone even though
  // isServerRoute is true here.
  const { outcome, phoneTexts } = await send({ kind: 'own', ownWords: ' Gate open? ', channel: 'both' });
  expect(outcome).toMatchObject({ emailsQueued: 1, ownWords: { refusedIds: [], unknownIds: [] } });
  expect(phoneTexts.map(({ clientId, text }) => [clientId, text])).toEqual([
    [ada.id, 'Gate open?'],
    [bea.id, 'Gate open?'],
  ]);
  expect([await readQueuedEmails(ada.id), await readQueuedEmails(bea.id)]).toMatchObject([[{}], []]);

  // The same words open in WhatsApp for Ada, who uses it, and in the phone's own messages for Bea.
  for (const text of phoneTexts) await openPhoneText(text);
  expect(phone.opened).toEqual([
    expect.stringMatching(/^https:\/\/wa\.me\/\d+\?text=Gate open\?$/),
    `sms:${bea.phone}?body=Gate open?`,
  ]);
  expect(await readTextHandoffs(ada.id)).toMatchObject([{ body: 'Gate open?' }]);
});

test('ticked clients get the own words in the order of their names', async () => {
  // Added in reverse order, so that the expected order can only come from sorting.
  await phone.client({ name: 'Bea' });
  await phone.client({ name: 'Ada' });
  const { clients } = await loadNotify({
    businessId: people.owner.id,
    clientsMode: true,
    today: getBusinessToday(),
  });
  const plan = { clients, visits: [], kind: 'own', ownWords: 'Hi', channel: 'both' } as const;
  const { phoneTexts } = await send(plan);
  expect(phoneTexts.map(({ name }) => name)).toEqual(['Ada', 'Bea']);
});

test('of 1,100 clients, those without the words are named, and another try writes to nobody twice', async () => {
  const clients = Array.from({ length: 1100 }, (_, place) =>
    aClient({ name: `Client ${place}`, email: `reader${place}@mail.example` }),
  );
  await backend.insert('clients', clients);
  // The next test sets this to false and sees a letter wait for another day. Here all 1,100 must
  // be accepted at once.
  await phone.query('update profiles set stripe_onboarded = true');
  const listed = await loadNotify({ businessId: people.owner.id, clientsMode: true, today: inDays(0) });
  backend.faults.next(FREE_MAILS, answer({ success: false, code: 'internal_error' }, 500));
  backend.faults.next(FREE_MAILS, 'lost-answer');
  const plan = {
    clients: listed.clients,
    visits: [],
    kind: 'own',
    ownWords: 'Spring!',
    channel: 'email',
  } as const;
  const sent = await send(plan);
  const { refusedIds, unknownIds } = sent.outcome.ownWords!;
  // The first 500 were refused and the next 500 got no answer, so just the last 100 are known to
  // be queued. The two lists stay apart, because the second group may already have the letter.
  expect([sent.outcome.emailsQueued, refusedIds.length, unknownIds.length]).toEqual([100, 500, 500]);

  const { outcome } = await retryUnsentEmails(sent, plan.ownWords);
  expect(outcome).toMatchObject({
    emailsQueued: 1100,
    ownWords: { repeated: 0, refusedIds: [], unknownIds: [] },
  });
  // The lost request may have been carried out, so the rows are counted: one for each client means
  // that the retry added no second letter.
  expect(await phone.query(`select from email_queue where body = 'Spring!'`)).toHaveLength(1100);
});

test('after a lost answer, letters that wait for another day are not called sent', async () => {
  const clients = Array.from({ length: 101 }, (_, place) => aClient({ email: `${place}@new.example` }));
  await backend.insert('clients', clients);
  await phone.query('truncate email_queue');
  await phone.query('update profiles set stripe_onboarded = false');
  const listed = await loadNotify({ businessId: people.owner.id, clientsMode: true, today: inDays(0) });
  // Clients of earlier tests are still listed, and they would add to the 101 letters counted here.
  const isNew = new Set(clients.map(({ id }) => id));
  backend.faults.next(FREE_MAILS, 'lost-answer');
  const sent = await send({
    clients: listed.clients.filter(({ clientId }) => isNew.has(clientId)),
    visits: [],
    kind: 'own',
    ownWords: 'Hello',
    channel: 'email',
  });
  // The lost answer left all 101 unknown. The retry learns that 100 are queued and one waits, so
  // that one must not be added to emailsQueued.
  const { outcome } = await retryUnsentEmails(sent, 'Hello');
  expect(outcome).toMatchObject({
    emailsQueued: 100,
    ownWords: { waiting: 1, goesOnAt: expect.any(String) },
  });
});

test("without the backend's texts, each visit has one for the phone, in the business's words", async () => {
  const saved = { booking_reschedule: '{client_first_name}: {service} moves to {date}, {time}' };
  // Saved before `send` loads the profile, which is how the wording reaches the text.
  await phone.query('update profiles set message_templates = $1', saved);
  await phone.client({ name: 'Ada Fern' }, { scheduled_date: inDays(1), fixed_start_time: '14:30' });
  const { phoneTexts } = await send({ kind: 'reschedule', isServerRoute: false });
  expect(phoneTexts[0]?.text).toMatch(/^Ada: Lawn mowing moves to \w{3} \d+ \w+, 2:30 pm$/i);
  // No wording is saved for this kind, so only the name is checked.
  expect((await send({ kind: 'dayBefore', isServerRoute: false })).phoneTexts[0]?.text).toContain('Ada');
  expect(backend.faults.requests(SEND_TEXT)).toEqual([]);
});
