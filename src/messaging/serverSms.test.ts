/*
 * Checks the app's side of texting through the backend: how a status is read, shared, remembered
 * and marked as unavailable, how a send deals with lost answers, and how previews and refusal
 * codes are turned into results. Answers are queued per request, and the number of requests made
 * is often part of what is checked. The module remembers its status between tests, so a new
 * business id is set before each one, for which nothing is known yet.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getCachedBusinessId, setCachedBusinessId, setCachedCountry, setCachedRole } from '@/core/identity';
import type { Fault } from '../../local/faults.ts';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { setClock } from '../../tests/support/clock.ts';
import {
  fetchServerSmsStatus,
  getServerSmsUnavailable,
  previewServerSms,
  sendServerSms,
  smsReasonText,
} from './serverSms';

const backend = freshBackend();
const SETUP = { method: 'POST', path: '/functions/v1/sms-sender-setup' };
const SEND = { method: 'POST', path: '/functions/v1/sms-send' };
const ok = (body: object) => ({ status: 200, body: { ok: true, ...body } });
const refused = (status: number, error?: string) => ({ status, body: { error } });
const timesAsked = (what: typeof SEND) => backend.faults.requests(what).length;

beforeAll(() => signInApp(backend, 'owner'));
beforeEach(() => {
  backend.faults.reset();
  setCachedBusinessId(crypto.randomUUID());
  setCachedCountry('AU');
  setCachedRole('admin');
});

test('what a status lacks or garbles takes its default', async () => {
  // Each bad field falls back alone: `left` is text, the date lacks its leading zeros, the offer
  // is incomplete and `topup_available` is a number, yet `step` survives.
  const packs = { left: '9', last_day: '2025-7-1' };
  backend.faults.next(
    SETUP,
    ok({ step: 'approved', packs, pack_offer: { credits: 100 }, topup_available: 1 }),
  );
  expect(await fetchServerSmsStatus()).toEqual({
    step: 'approved',
    country: 'US',
    sender: null,
    usage: { month: '', sent: 0, used: 0, limit: 250, left: 0 },
    packs: { left: 0, expiresAt: null, lastDay: null, waiting: 0 },
    packOffer: null,
    topupAvailable: false,
    needsBusinessName: false,
  });
});

test('one status serves all who ask, outlasts a failure, and serves no other business', async () => {
  backend.faults.next(SETUP, ok({ step: 'approved' }));
  // The second call starts before the first has its answer and joins it. The third, made within
  // the minute for which a status is fresh, gets the remembered one, so one request serves all
  // three.
  const [status, shared] = await Promise.all([fetchServerSmsStatus(), fetchServerSmsStatus()]);
  expect([status?.step, shared, await fetchServerSmsStatus(), timesAsked(SETUP)]).toEqual([
    'approved',
    status,
    status,
    1,
  ]);

  // One failure is for the forced read, which falls back on the remembered status. The other is
  // for the new business, which has nothing to fall back on and gets null.
  backend.faults.next(SETUP, refused(500), { times: 2 });
  expect([await fetchServerSmsStatus(true), timesAsked(SETUP)]).toEqual([status, 2]);
  setCachedBusinessId(crypto.randomUUID());
  expect(await fetchServerSmsStatus()).toBeNull();
});

test('the next start has the last status before the backend answers', async () => {
  backend.faults.next(SETUP, ok({ step: 'approved', country: 'AU' }));
  await fetchServerSmsStatus();
  backend.faults.next(SETUP, 'cut');
  // Imitates a restart: the modules imported next begin with empty variables, and only the phone's
  // storage carries over. The identity module is new too, so the business and country have to be
  // set again.
  vi.resetModules();
  const nextStart = await import('./serverSms');
  const identity = await import('@/core/identity');
  identity.setCachedBusinessId(getCachedBusinessId());
  identity.setCachedCountry('AU');
  expect((await nextStart.fetchServerSmsStatus())?.step).toBe('approved');
  // The copy on the phone is enough to show, but not to confirm: this needs an answer from the
  // backend.
  expect(await nextStart.fetchConfirmedSmsStatus()).toBeNull();
});

test('a status that arrives after the business changed is not taken for the new one', async () => {
  backend.faults.next(SETUP, ok({ step: 'approved' }));
  const late = fetchServerSmsStatus();
  // Changes the business while the request is under way. The late answer must be dropped, so that
  // the next read asks again and gets "pending".
  setCachedBusinessId(crypto.randomUUID());
  await late;
  backend.faults.next(SETUP, ok({ step: 'pending' }));
  expect((await fetchServerSmsStatus())?.step).toBe('pending');
});

test('a status that was asked for earlier, and comes later, is not the newest', async () => {
  // Holds back the answer to the first read until `release` is called.
  const stuck = backend.faults.next(SETUP, 'stall');
  const before = fetchServerSmsStatus();
  // The first request must have reached the backend before the next answer is queued, so that the
  // stalled one belongs to the older read.
  await vi.waitFor(() => expect(timesAsked(SETUP)).toBe(1));
  backend.faults.next(SETUP, ok({ step: 'approved' }));
  // `force` starts a new read instead of joining the stalled one.
  await fetchServerSmsStatus(true);
  // The older read now ends after the newer one. Its place is lower than that of the last answered
  // read, so it returns the remembered status and changes nothing.
  stuck.release();
  expect([(await before)?.step, (await fetchServerSmsStatus())?.step]).toEqual(['approved', 'approved']);
});

test.each<[string, Fault, number, string | null]>([
  ['a status', ok({ step: 'pending' }), 2, null],
  ['a region without the service', refused(404), 1, 'not_open'],
  ['an account without it', refused(200, 'not_in_pilot'), 1, 'not_open'],
  ['a country without it', refused(200, 'not_us'), 2, 'not_here'],
  ['no answer', 'cut', 2, 'error'],
])('two minutes after %s', async (_case, answer, requests, reason) => {
  setClock('2026-03-10T09:00[Australia/Brisbane]');
  backend.faults.next(SETUP, answer, { times: 2 });
  await fetchServerSmsStatus();
  // Two minutes lie between the two waiting times: a status or `not_here` is fresh for 1 minute,
  // `not_open` for 10. Only `not_open` therefore saves the second request. After no answer nothing
  // is remembered, so the app asks again.
  vi.setSystemTime(Date.now() + 2 * 60_000);
  await fetchServerSmsStatus();
  expect([timesAsked(SETUP), getServerSmsUnavailable()]).toEqual([requests, reason]);
});

test.each([
  ['crew', 'AU', 'operator'],
  ['a country that is not served', 'GB', 'admin'],
])('nothing is asked for %s', async (_case, country, role) => {
  setCachedCountry(country);
  setCachedRole(role);
  // The check of role and country comes first, so even a forced read sends nothing.
  expect([await fetchServerSmsStatus(true), timesAsked(SETUP)]).toEqual([null, 0]);
});

const request = { clientId: 'ann', template: 'on_my_way', jobId: 'mow', eta: null } as const;

// The list holds one answer for each expected try. 260 used of 250 gives 0 left, not -10. The
// statuses 504 and 546 count as no answer and so allow a second try. "internal" on that second try
// becomes `unconfirmed`, because the first may have sent the text.
test.each<[string, Fault[], object]>([
  ['sent', [ok({ used: 260, limit: 250 })], { ok: true, status: 'sent', sendAfter: null, left: 0 }],
  [
    'a lost connection is tried again',
    ['cut', ok({ status: 'scheduled' })],
    { ok: true, status: 'scheduled' },
  ],
  ['cut off twice', [refused(504), refused(546)], { ok: false, error: 'network' }],
  ['a crash after a lost answer', ['cut', refused(500, 'internal')], { ok: false, error: 'unconfirmed' }],
  ['a refusal is final', [refused(400, 'opted_out')], { ok: false, error: 'opted_out' }],
  ['no number to send from', [refused(200, 'au_number_missing')], { ok: false, error: 'not_configured' }],
  ['an unknown code', [refused(500, 'oops')], { ok: false, error: 'internal' }],
  ['no record', [{ status: 200, body: [] }], { ok: false, error: 'internal' }],
])('sending: %s', async (_case, answers, expected) => {
  // The answers are queued for exactly this body. The null `eta` must be left out, and a second
  // try must carry the same key, which is what prevents a second text.
  const body =
    '{"action":"send","client_id":"ann","template":"on_my_way","job_id":"mow","idempotency_key":"key"}';
  for (const answer of answers) backend.faults.next({ ...SEND, body }, answer);
  expect(await sendServerSms({ ...request, idempotencyKey: 'key' })).toMatchObject(expected);
  // Shows that a refusal ends the sending after one request, while a lost answer leads to exactly
  // one more.
  expect(timesAsked(SEND)).toBe(answers.length);
});

// `text` wins over `body` and brings its own count, so the first case gives 2 segments, not 1. An
// empty `text` falls back to `body`, a missing count to 1, and an answer with neither text gives
// null.
test.each<[Fault, object | null]>([
  [ok({ body: 'Hi', segments: 1, text: 'Hi. Sam', text_segments: 2 }), { body: 'Hi. Sam', segments: 2 }],
  [ok({ body: 'Hi', text: '' }), { body: 'Hi', segments: 1 }],
  [ok({}), null],
])('the preview of %j', async (answer, expected) => {
  backend.faults.next(SEND, answer);
  expect(await previewServerSms(request)).toEqual(expected);
});

test('a preview without an answer is no refusal', async () => {
  backend.faults.next(SEND, 'cut');
  // Null already means that the backend refused, so a lost answer has to be thrown for the caller
  // to tell them apart.
  await expect(previewServerSms(request)).rejects.toThrow();
});

// The same code `no_phone` is worded by country, and a code without wording of its own gets the
// general one.
test.each([
  ['AU', 'no_phone', 'no Australian mobile number'],
  ['US', 'no_phone', 'no US mobile number'],
  ['AU', 'bad_kind', 'something went wrong'],
])('in %s, %s is worded "%s"', (country, code, words) => {
  setCachedCountry(country);
  expect(smsReasonText(code)).toBe(words);
});
