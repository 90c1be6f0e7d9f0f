/*
 * Runs the home screen against a test backend and a simulated phone, and checks what its data
 * holds while loads, taps, faults and losses of network overlap. A test typically stores records,
 * opens the screen, and then compares `home.data` with what should be shown. Faults hold back or
 * refuse chosen requests, which fixes the order of events that would otherwise race. Waiting for a
 * load goes by its number since the screen was mounted, and the load of the opening is number 1.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { setClock } from '../../../../tests/support/clock.ts';
import {
  homePhone,
  JOB_WRITE,
  JOBS_READ,
  MONDAY,
  TUESDAY,
  until,
} from '../../../../tests/support/homeDay.ts';
import { people } from '../../../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../../../tests/support/records.ts';
import { getClient } from '@/core/backend/state';
import { getCachedTzid, setCachedUserId } from '@/core/identity';
import { pause } from '@/core/net';
import { getDataCacheEpoch } from '@/core/offline/caches';
import { createJobOffline, updateJobOffline } from '@/core/offline/writers';
import { authEvents } from '@/core/session';
import { setLanguage } from '@/i18n/language';
import { jobsUpdate } from '@/jobs/writes/writeData';
import { storage } from '@/platform/storage';
import { fetchCalendarDays, keepFetchedJobs } from '@/run/calendar/weekReads';

const backend = freshBackend();
const phone = homePhone(backend);
const { owner, crew } = people;
const PROFILE_READ = { method: 'GET', path: '/rest/v1/profiles' };

// Today is Monday 2025-04-07. The leftover of 2025-04-01 is six days old and is listed, the job of
// 2025-03-31 is seven days old and is not.
test('today has its own jobs and those finished today; leftovers reach six days back', async () => {
  const second = await phone.book({ sort_order: 2 });
  const first = await phone.book({ sort_order: 1 });
  const finished = { status: 'completed', scheduled_date: '2025-03-01', sort_order: 3 } as const;
  // Midnight in the business's zone already belongs to today, so this job counts as finished today
  // though it was planned for March. The next one was finished a minute earlier, which was still
  // Sunday.
  const caughtUp = await phone.book({ ...finished, completed_at: `${MONDAY}T00:00:00+10:00` });
  await phone.book({ ...finished, completed_at: '2025-04-06T23:59:00+10:00' });
  await phone.book({ archived: true });
  await phone.book({ status: 'washed_out' });
  const leftover = await phone.book({ scheduled_date: '2025-04-01' });
  await phone.book({ scheduled_date: '2025-03-31' });
  const tomorrows = await phone.book({ scheduled_date: TUESDAY });

  const home = await phone.open();
  expect(home.ids()).toEqual([first, second, caughtUp]);
  // Functions match only if they are the same objects, so the check after the change of day proves
  // that these three stay stable.
  const { markComplete, fetchRemoteData, setAnchorTime } = home.data;

  home.view(TUESDAY);
  await home.loaded(2);
  expect(home.ids()).toEqual([tomorrows]);
  expect(home.data).toMatchObject({ markComplete, fetchRemoteData, setAnchorTime });

  // Leftovers are measured from today and not from the viewed day, so a day in June still lists
  // the one of April.
  home.view('2025-06-02');
  await home.loaded(3);
  expect(home.data.pastPendingJobs.map(({ id }) => id)).toEqual([leftover]);
});

test.each(['owner', 'office'] as const)('the %s sees what stands beside the run', async (who) => {
  await phone.signIn(who);
  // A client who was archived for not answering may still accept.
  const [ivy, bo, late] = [aClient(), aClient(), aClient({ archived: true })];
  await backend.insert('clients', [ivy, bo, late]);
  // Both quotes are accepted, but a job below names `booked` as its origin. That leaves the
  // archived client's quote as the one that still waits for a booking.
  const accepted = { type: 'quote', accepted_at: '2025-04-01T00:00:00Z' } as const;
  const booked = anInvoice({ ...accepted, client_id: ivy.id, created_at: '2025-04-01T00:00:00Z' });
  // The card must show 66, the net amount, and not 68.2, beside the job's own price of 60.
  const draft = anInvoice({
    client_id: bo.id,
    status: 'draft',
    total_amount: 68.2,
    net_amount: 66,
    fees_passed: true,
  });
  // Quotes and drafts aren't owed. Only the invoice of 80 is, and it counts with its total and not
  // with its net amount of 78.
  await backend.insert('invoices', [
    booked,
    draft,
    anInvoice({ ...accepted, client_id: late.id }),
    anInvoice({ total_amount: 80, net_amount: 78 }),
    anInvoice({ status: 'draft' }),
  ]);
  const card = { merchant_id: owner.id, platform_customer_id: 'c', platform_payment_method_id: 'p' };
  // A paused authority counts as none, so the two clients' cards must differ.
  await backend.insert('payment_authorities', [
    { ...card, client_id: ivy.id },
    { ...card, client_id: bo.id, is_paused: true },
  ]);
  const visits = { service_type: 'Lawn mowing', price_per_visit_cents: 6000, total_visits: 4 };
  await backend.insert('prepaid_balances', [{ ...visits, user_id: owner.id, client_id: ivy.id }]);
  await backend.insert('user_schedules', [{ user_id: owner.id, day_of_week: 1, max_minutes: 480 }]);
  await backend.insert('user_services', [{ user_id: owner.id, service_name: 'Bins', is_high_volume: true }]);
  const ivys = await phone.book({ client_id: ivy.id, assigned_to: crew.id, origin_quote_id: booked.id });
  const bos = await phone.book({ client_id: bo.id, invoice_id: draft.id, payment_status: 'failed' });
  // An archived job isn't on the run, but its failed payment still counts: one from the fetched
  // rows and one from the separate count make 2.
  await phone.book({ payment_status: 'failed', archived: true });

  const home = await phone.open();
  // The bookings of quotes and the archived part of the declined count arrive after the jobs, so
  // the check is repeated until they are in.
  await until(() =>
    expect(home.data).toMatchObject({
      isAuthed: true,
      isOffline: false,
      owedCount: 1,
      owedTotal: 80,
      declinedCount: 2,
      acceptedQuotesCount: 1,
      acceptedQuoteClientId: late.id,
      dayCapacityMinutes: 480,
      highVolumeServiceTypes: new Set(['Bins']),
      crewIds: new Set([crew.id]),
    }),
  );
  expect(home.job(ivys)).toMatchObject({
    has_authority: true,
    has_prepaid: true,
    assigned_to_name: crew.full_name,
  });
  expect(home.job(bos)).toMatchObject({
    has_authority: false,
    has_prepaid: false,
    assigned_to_name: null,
    billed: { price: 60, amount: 66 },
  });
});

test('the phone’s copy is there before the backend answers, with a visit that was booked offline', async () => {
  await backend.insert('user_schedules', [{ user_id: owner.id, day_of_week: 1, max_minutes: 480 }]);
  const id = await phone.book({ assigned_to: crew.id });
  // This first visit only fills the phone's copy, which the second mount then has to show.
  (await phone.open()).close();
  const booked = await createJobOffline({ client_id: 'new', scheduled_date: MONDAY });

  // The fault must be set before the mount, or the backend could answer first and the test would
  // no longer show where the jobs came from.
  const read = backend.faults.next(JOBS_READ, 'stall');
  const home = phone.mount();
  await until(() => expect(home.ids()).toEqual([id, booked.id]));
  // A `loadCount` of 0 proves that no load has ended yet. `loading` is false all the same, as the
  // copy already gives the day something to show.
  expect(home.data).toMatchObject({
    loading: false,
    hasDayJobs: true,
    loadCount: 0,
    dayCapacityMinutes: 480,
  });
  expect(home.data.userProfile?.id).toBe(owner.id);
  expect(home.job(id)?.assigned_to_name).toBe(crew.full_name);

  // The backend doesn't know the visit that was booked offline, so its answer must be merged with
  // the phone's rows and not replace them.
  read.release();
  await home.loaded();
  expect(home.job(booked.id)).toMatchObject({ status: 'pending_sync', clientId: 'new', has_prepaid: false });
});

test('offline a card knows its invoice, what was paid ahead and who does it, also after the calendar has cached its job', async () => {
  const invoice = anInvoice({ total_amount: 66, net_amount: 66 });
  await backend.insert('invoices', [invoice]);
  const id = await phone.book({ assigned_to: crew.id, invoice_id: invoice.id });
  // The balance takes its client and service from the stored job, so that it matches the card it
  // should mark.
  const { client_id, service_type } = await phone.read(id);
  await backend.insert('prepaid_balances', [
    { user_id: owner.id, client_id: client_id!, service_type, price_per_visit_cents: 6000, total_visits: 4 },
  ]);
  (await phone.open()).close();
  const week = { businessId: owner.id, start: MONDAY, end: TUESDAY, member: null };
  // The calendar stores the same job without the card's facts. They survive because they are kept
  // apart from the job rows.
  await keepFetchedJobs((await fetchCalendarDays(week, () => true)).jobs, week, getDataCacheEpoch());

  phone.setOnline(false);
  const home = await phone.open();
  expect(home.job(id)).toMatchObject({
    billed: { price: 60, amount: 66 },
    has_prepaid: true,
    assigned_to_name: crew.full_name,
  });
  expect(home.data.operatorMap.get(crew.id)).toBe(crew.full_name);
});

// The text for a missing address has to be made when the cached row is read. If it were stored
// with the job, it would stay in the language of the last load.
test('offline the run is in the language that was chosen since', async () => {
  const { id } = aJob();
  await backend.insert('jobs', [aJob({ id, scheduled_date: MONDAY })]);
  expect((await phone.open()).job(id)?.address).toBe('No Address');
  // The language outlives a test, so it is put back even if a check fails.
  onTestFinished(() => setLanguage('en'));
  await setLanguage('es');

  phone.setOnline(false);
  expect((await phone.open()).job(id)?.address).toBe('Sin dirección');
});

test('route stops stay route stops offline, also after a load that could not read the services', async () => {
  await backend.insert('user_services', [{ user_id: owner.id, service_name: 'Bins', is_high_volume: true }]);
  (await phone.open()).close();
  // The failure lasts, so the second visit can't learn the services by trying again. It must keep
  // the known ones and not store an empty list over them.
  backend.faults.next({ path: '/rest/v1/user_services' }, { status: 500 }, { times: Infinity });
  (await phone.open()).close();

  phone.setOnline(false);
  expect((await phone.open()).data.highVolumeServiceTypes).toEqual(new Set(['Bins']));
});

test('the jobs wait neither for the quotes’ bookings nor for the declined count', async () => {
  await backend.insert('invoices', [anInvoice({ type: 'quote', accepted_at: '2025-04-01T00:00:00Z' })]);
  const id = await phone.book();
  // Neither stall is released. If the load waited for one of these requests, the opening wouldn't
  // finish.
  backend.faults.next({ ...JOBS_READ, method: 'HEAD' }, 'stall');
  backend.faults.next(JOBS_READ, 'stall', { nth: 2 });
  const home = await phone.open();
  expect(home.ids()).toEqual([id]);
  // While the bookings are unknown, an accepted quote counts as not booked.
  expect(home.data.acceptedQuotesCount).toBe(1);
});

test('a day that is left while it loads never shows under the next', async () => {
  await phone.book();
  const home = await phone.open();
  const read = backend.faults.next(JOBS_READ, 'late-answer', { times: 2 });
  void home.data.fetchRemoteData();
  // Of these two requests one is from the opening and one from the reload. Waiting for the second
  // makes sure that Monday's read is under way before the day changes.
  await until(() => expect(backend.faults.requests(JOBS_READ)).toHaveLength(2));
  const tomorrows = await phone.book({ scheduled_date: TUESDAY });

  home.view(TUESDAY);
  await until(() => expect(home.data).toMatchObject({ rawJobs: [], hasDayJobs: false, loading: true }));
  // Tuesday's own read is held too. So when Monday's load ends as number 2, the empty list shows
  // that its late answer was dropped, and not that Tuesday's answer had already replaced it.
  const next = backend.faults.next(JOBS_READ, 'stall');
  read.release();
  await home.loaded(2);
  expect(home.data).toMatchObject({ rawJobs: [], hasDayJobs: false, loading: true });

  next.release();
  await home.loaded(3);
  expect(home.ids()).toEqual([tomorrows]);
  expect(home.data.hasDayJobs).toBe(true);
});

test('reloads that are asked for during a load become one', async () => {
  const home = await phone.open();
  // The first call starts load 2. The other two come while it runs and share load 3, so with the
  // opening there are three reads and not four.
  await Promise.all([1, 2, 3].map(() => home.data.fetchRemoteData()));
  await home.loaded(3);
  expect(home.data.loading).toBe(false);
  expect(backend.faults.requests(JOBS_READ)).toHaveLength(3);
});

test('a load doesn’t undo what was tapped while it ran', async () => {
  const [skipped, started] = [await phone.book({ sort_order: 1 }), await phone.book({ sort_order: 2 })];
  const home = await phone.open();
  const read = backend.faults.next(JOBS_READ, 'late-answer');
  const load = home.data.fetchRemoteData();
  // The read has to be on its way before the taps, so that its answer holds the jobs as they were
  // before them.
  await until(() => expect(backend.faults.requests(JOBS_READ)).toHaveLength(2));
  // With the taps' writes held as well, the backend can't have the new values, and they can only
  // come from the changes that the screen lays over the answer.
  const writes = backend.faults.next(JOB_WRITE, 'stall', { times: 2 });
  const taps = [home.data.skipJob(skipped, 'No Access'), home.data.startJob(started)];
  await home.data.persistOrder([...home.data.rawJobs].reverse());

  read.release();
  await load;
  await home.loaded(2);
  expect(home.data.rawJobs).toMatchObject([
    { id: started, started_at: expect.any(String) },
    { status: 'skipped' },
  ]);

  writes.release();
  // Once its write has settled, a tapped change is forgotten at the start of the next load. A
  // later change from another device then shows, and isn't hidden by the old tap.
  await Promise.all(taps);
  await phone.elsewhere(skipped, { status: 'pending' });
  await home.tap(home.data.fetchRemoteData);
  expect(home.job(skipped)?.status).toBe('pending');
});

// A failed read of the jobs is handled inside the load, which goes on with the phone's jobs and
// stays online. Without the team the whole load fails, and the screen counts as offline.
test.each([
  ['the jobs', JOBS_READ, false],
  ['the team', { path: /get_team_directory/ }, true],
])('when %s can’t be read, the run is the phone’s', async (_what, read, isOffline) => {
  const id = await phone.book();
  (await phone.open()).close();
  backend.faults.next(read, { status: 500 }, { times: Infinity });
  const home = await phone.open();
  expect(home.ids()).toEqual([id]);
  expect(home.data.isOffline).toBe(isOffline);
});

test('while requests fail though the phone claims a network, the run shows what was saved since', async () => {
  const id = await phone.book();
  const home = await phone.open();
  // The phone isn't set offline, so the load starts as an online one and fails on the way. It must
  // then read the phone's copy anew, as the jobs on screen lack the booking and the price of 130.
  backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  const booked = await createJobOffline({ client_id: 'new', scheduled_date: MONDAY });
  await updateJobOffline(id, { price: 130 });
  await home.tap(home.data.fetchRemoteData);
  expect(home.ids()).toEqual([id, booked.id]);
  expect(home.job(id)?.price).toBe(130);
});

test('reads that are turned down under a good session are tried once more, and only once', async () => {
  const id = await phone.book();
  const refusal = backend.faults.next(PROFILE_READ, { status: 401 }, { times: Infinity });
  const home = phone.mount();
  // Load 1 is refused and load 2 is its one repeat. That is refused too, and `loading` must end
  // there and not go round again.
  await home.loaded(2);
  expect(home.data).toMatchObject({ rawJobs: [], loading: false });

  refusal.release();
  // Now only one read is refused: load 3 fails and its repeat, load 4, brings the job.
  backend.faults.next(PROFILE_READ, { status: 401 });
  await home.data.fetchRemoteData();
  await home.loaded(4);
  expect(home.ids()).toEqual([id]);
});

test.each([
  [true, 1],
  [false, 0],
])('a dead session signs out only with a network (%s)', async (isOnline, signOuts) => {
  const signOut = vi.fn();
  authEvents.onAuthFailure(signOut);
  // A handler that stayed would receive the auth failures of later tests.
  onTestFinished(() => authEvents.removeHandler());
  const home = await phone.open();
  // The held read keeps the load open while the session and the network are changed below. The
  // load has passed its own check of the network by then, so the outcome rests on the one made
  // after the refusal.
  const read = backend.faults.next(JOBS_READ, 'stall');
  backend.faults.next(PROFILE_READ, { status: 401 });
  const load = home.tap(home.data.fetchRemoteData);
  await until(() => expect(backend.faults.requests(JOBS_READ)).toHaveLength(2));
  await getClient().auth.signOut({ scope: 'local' });
  setCachedUserId(null);
  phone.setOnline(isOnline);
  read.release();
  await load;
  expect(signOut).toHaveBeenCalledTimes(signOuts);
  expect(home.data.isOffline).toBe(!isOnline);
});

const zoneOfBusiness = async () =>
  (await phone.sql('select tzid from profiles where id = $1', [owner.id])).rows[0].tzid;

// A computer that hides its zone, or has none, reports "UTC".
test.each(['Etc/UTC', 'UTC', null])(
  'a business in the zone %s has none, and gets the phone’s',
  async (zone) => {
    await phone.sql('update profiles set tzid = $1', [zone]);
    const home = await phone.open();
    // The shown profile gets the zone only after the update has returned, so the backend can be
    // read right after this wait.
    await until(() => expect(home.data.userProfile?.tzid).toBe('Australia/Brisbane'));
    expect([await zoneOfBusiness(), getCachedTzid()]).toEqual(['Australia/Brisbane', 'Australia/Brisbane']);
  },
);

test('an old copy without a zone doesn’t replace the one that the business has by now', async () => {
  await phone.sql("update profiles set tzid = 'Australia/Perth'");
  // The stalled read leaves this old copy as the only profile on screen, and it makes the app try
  // to set the phone's zone.
  await storage.set('tavrel_cached_profile', JSON.stringify({ id: owner.id, tzid: 'Etc/UTC' }));
  backend.faults.next(PROFILE_READ, 'stall');
  phone.mount();
  // The request succeeds but changes no row, because its filter accepts only a business without a
  // zone. The stored zone is compared after the answer, as before it the check would prove
  // nothing.
  await until(() =>
    expect(backend.faults.requests({ ...PROFILE_READ, method: 'PATCH' })[0]?.status).toBe(200),
  );
  expect(await zoneOfBusiness()).toBe('Australia/Perth');
});

test('each day keeps its restart time for a month', async () => {
  // On 2025-04-07 the first day is 31 days old and is dropped, the second is 29 days old and
  // stays. A key that doesn't end in a date is left alone.
  for (const day of ['2025-03-07', '2025-03-09', 'soon']) await storage.set(`anchorTime_${day}`, '08:00');
  const home = await phone.open();
  home.data.setAnchorTime('10:15');
  home.view(TUESDAY);
  // Nothing is awaited after the change of day, so Monday's time may not show under Tuesday even
  // for a moment.
  expect(home.data.anchorTime).toBeNull();
  await home.loaded(2);
  home.view(MONDAY);
  await until(() => expect(home.data.anchorTime).toBe('10:15'));
  await home.loaded(3); // or the load would run on into the next test

  home.data.setAnchorTime(null);
  // Monday's key must be gone too, as null clears the time that was set.
  const kept = (await storage.keys()).filter((key) => key.startsWith('anchorTime_'));
  expect(kept).toEqual(['anchorTime_2025-03-09', 'anchorTime_soon']);
});

describe('a wake that is part of the start', () => {
  // A load reads the profile once, so these requests count the loads that were started, also one
  // that hasn't ended.
  const loads = () => backend.faults.requests(PROFILE_READ).length;
  /** Long enough for another load to send its requests. */
  const aMoment = () => pause(300);

  test.each([
    ['went well serves it', null, 1],
    ['was refused a read is followed by another', { status: 500 }, 2],
  ])('a running load that %s', async (_case, fault, expected) => {
    // The fault hits one request only, so the second load goes well and no third may follow.
    if (fault) backend.faults.next({ path: '/rest/v1/prepaid_balances' }, fault);
    const home = phone.mount();
    home.data.reloadIfStale();
    await home.loaded(expected);
    // Without this pause a surplus load could start just after the count and go unnoticed.
    await aMoment();
    expect(loads()).toBe(expected);
  });

  // The opening went well, so a wake straight after it would need no load. A write or the passing
  // of time makes its data stale.
  test.each([
    ['a write', (id: string) => jobsUpdate({ notes: 'Gate' }).eq('id', id)],
    ['a minute', () => setClock(`${MONDAY}T09:41[Australia/Brisbane]`)],
  ])('loads anew after %s', async (_case, meanwhile) => {
    const id = await phone.book();
    const home = await phone.open();
    await meanwhile(id);
    home.data.reloadIfStale();
    await home.loaded(2);
  });
});
