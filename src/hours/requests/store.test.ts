/*
 * Runs the drafting, sending and withdrawing of hours corrections, and the phone's copy of a week,
 * against a test backend. Most tests sign the crew member in, load Monday's week, save a draft for
 * one of its lines and submit the day. Faults in the backend or in the phone's storage then show
 * what is kept, what is sent again and what another member can see.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { MONDAY, until } from '../../../tests/support/homeDay';
import { hoursPhone } from '../../../tests/support/hoursPhone';
import { people } from '../../../tests/support/people';
import { aJob } from '../../../tests/support/records';
import { getBusinessDateOffset } from '@/core/businessDay';
import { setCachedTzid } from '@/core/identity';
import {
  getHoursDrafts,
  removeHoursDraft,
  saveHoursDraft,
  submitHoursDay,
  withdrawHoursRequest,
} from './store';
import type { HoursLine, HoursValues } from './types';
import { getCachedHoursWeek, refreshHoursWeek } from './weeks';

const backend = freshBackend();
const phone = hoursPhone(backend);
const { owner, crew, office } = people;
const TUESDAY = getBusinessDateOffset(MONDAY, 1);
const SUBMIT = { path: '/rest/v1/rpc/hours_submit' };
const earlier: HoursValues = {
  start: `${MONDAY}T06:30:00+10:00`,
  end: `${MONDAY}T15:00:00+10:00`,
  breakMinutes: 0,
};

/** Signs the crew member in, and loads the lines of their week. */
async function crewWeek(): Promise<HoursLine[]> {
  // The sign-in has to come first, as the week is loaded for the member who is signed in.
  await phone.signIn('crew');
  return (await refreshHoursWeek(MONDAY)).lines;
}

/** A job of Monday that the crew member has timed. */
const timedJob = (hour: number) =>
  aJob({
    scheduled_date: MONDAY,
    assigned_to: crew.id,
    started_at: `${MONDAY}T${hour}:00:00+10:00`,
    completed_at: `${MONDAY}T${hour}:30:00+10:00`,
  });
/**
 * `halfHour(10)` runs from 10:00 to 10:45 with a break of 15 minutes, which leaves the 30 minutes
 * that `timedJob(10)` recorded.
 */
const halfHour = (hour: number): HoursValues => ({
  start: `${MONDAY}T${hour}:00:00+10:00`,
  end: `${MONDAY}T${hour}:45:00+10:00`,
  breakMinutes: 15,
});

/**
 * Reads the table itself, so a correction that was stored twice would show as two rows.
 */
const sentRequests = () => phone.sql('select status, start_at from hours_requests');
const statesOf = (drafts: { state: string }[]) => drafts.map(({ state }) => state);

test('a week is read whole, and is there without a connection', async () => {
  await backend.insert(
    'jobs',
    Array.from({ length: 110 }, () => timedJob(10)),
  );
  await phone.addShift({ auto_clock_out: true });
  await phone.addShift({ user_id: office.id });
  const lines = await crewWeek();
  // The 110 timed jobs and the crew member's own shift make 111. The shift of the office member
  // must not be among them.
  expect(lines).toHaveLength(111);
  expect(lines[0]).toMatchObject({
    key: expect.stringContaining('shift:'),
    recorded: { start: expect.any(String), end: expect.any(String), breakMinutes: 0 },
    running: false,
    // Only today's automatic end is provisional.
    provisional: false,
  });

  // From here on each call to this region fails, so the lines below can only come from the phone's
  // copy.
  backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  await expect(refreshHoursWeek(MONDAY)).rejects.toThrow();
  expect(await getCachedHoursWeek(MONDAY)).toMatchObject({
    lines,
    tzid: 'Australia/Brisbane',
    country: 'AU',
  });
  // A week that was never loaded is null and not an error, unlike a copy that can't be read.
  expect(await getCachedHoursWeek(TUESDAY)).toBeNull();
});

test('a full phone shows the week all the same', async () => {
  await phone.addShift();
  // Each write to storage fails from here on, yet the loaded week must still be returned.
  vi.spyOn(storage, 'set').mockRejectedValue(new Error('disk full'));
  onTestFinished(() => vi.mocked(storage.set).mockRestore());
  expect(await crewWeek()).toHaveLength(1);
});

test('the phone keeps the twelve weeks that were loaded last', async () => {
  await phone.signIn('crew');
  const weeks = Array.from({ length: 13 }, (_, week) => getBusinessDateOffset(MONDAY, 7 * week));
  for (const day of weeks.slice(0, 12)) await refreshHoursWeek(day);
  // Loading the first week again makes it newer than the second. The thirteenth week then pushes
  // out `weeks[1]`, not `weeks[0]`.
  await refreshHoursWeek(weeks[0]!);
  await refreshHoursWeek(weeks[12]!);
  const kept = await Promise.all(weeks.map(getCachedHoursWeek));
  expect(weeks.filter((_, week) => !kept[week])).toEqual([weeks[1]]);
});

test.each([
  ['its answer was lost', () => backend.faults.next(SUBMIT, 'lost-answer')],
  [
    'the phone could not note its answer',
    () => {
      const { set } = storage;
      const drafts = `HOURS_DRAFTS_V1:AU:${owner.id}:${crew.id}`;
      // With a single draft, the text "[]" is written when the confirmed draft is taken off the
      // list, which is after the backend has answered. The mock removes itself before it throws,
      // so that the failure can still be noted in the draft.
      vi.spyOn(storage, 'set').mockImplementation(async (key, text) => {
        if (key === drafts && text === '[]') {
          vi.mocked(storage.set).mockRestore();
          throw new Error('killed');
        }
        await set(key, text);
      });
    },
  ],
])('a correction is sent again as the same request when %s', async (_case, breakIt) => {
  await phone.addShift();
  const [shift] = await crewWeek();
  const draft = await saveHoursDraft(shift!, earlier, ' Loaded the truck ');
  breakIt();
  // The second call finds the first one still running and gets its promise, hence the very same
  // result object and only one sending.
  const [first, second] = await Promise.all([submitHoursDay(MONDAY), submitHoursDay(MONDAY)]);
  expect(second).toBe(first);
  // Neither failure is a refusal for good, so the draft goes to "retry" and keeps its request id.
  expect(first).toMatchObject({ submitted: [], remaining: [{ ...draft, state: 'retry' }] });
  // The draft may have arrived: only sending it again shows that.
  await expect(saveHoursDraft(shift!, earlier, 'Other')).rejects.toThrow('hours_draft_in_flight');
  await expect(removeHoursDraft(draft.requestId)).rejects.toThrow('hours_draft_in_flight');

  expect(await submitHoursDay(MONDAY)).toMatchObject({
    submitted: [
      { id: draft.requestId, status: 'pending', reason: 'Loaded the truck', line: { key: shift!.key } },
    ],
    remaining: [],
  });
  // Both sendings carried the same request id, so the backend holds one request.
  expect(await sentRequests()).toHaveLength(1);
  // The copy has the request without another load.
  expect((await getCachedHoursWeek(MONDAY))?.requests).toMatchObject([{ id: draft.requestId }]);
});

test('another member on the same phone gets nothing of a sending that was under way', async () => {
  await phone.addShift();
  const [shift] = await crewWeek();
  await saveHoursDraft(shift!, earlier, 'Loaded the truck');
  const answer = backend.faults.next(SUBMIT, 'late-answer');
  const sending = submitHoursDay(MONDAY);
  // Attached before the answer is released, so that the rejection already has a handler when it
  // comes.
  const ending = expect(sending).rejects.toThrow('time_account_changed');
  // The other member may sign in only once the request is on its way. Otherwise the sending would
  // stop before it reached the backend.
  await until(() => expect(backend.faults.requests(SUBMIT)).toHaveLength(1));
  await phone.signIn('office');
  answer.release();
  await ending;
  // The key of the stored drafts contains the user id, so the office member reads a list of their
  // own.
  expect(await getHoursDrafts()).toEqual([]);
  expect((await refreshHoursWeek(MONDAY)).requests).toEqual([]);

  await phone.signIn('crew');
  // `sendDay` checks the member before it notes a failure. The sending therefore ended without
  // touching the draft, which stays in "sending".
  expect(statesOf(await getHoursDrafts())).toEqual(['sending']);
  // The session changes a moment before the app's cached member.
  await signInApp(backend, 'office');
  // The cached member is still the crew member, but the session names the office member.
  // `authorize` compares the two and throws before a draft is sent.
  const { submitted, error } = await submitHoursDay(MONDAY);
  expect(submitted).toEqual([]);
  expect(error).toMatchObject({ message: 'time_account_changed' });
  await phone.signIn('crew');
  expect((await submitHoursDay(MONDAY)).submitted).toHaveLength(1);
  expect(await sentRequests()).toHaveLength(1);
});

test('a refusal for good gives its draft back, and leaves the later ones', async () => {
  const jobs = [timedJob(10), timedJob(11), timedJob(12)];
  await backend.insert('jobs', jobs);
  const lines = (await crewWeek()).filter(({ targetKind }) => targetKind === 'job_timer');
  for (const [index, line] of lines.entries()) await saveHoursDraft(line, halfHour(10 + index), 'Packed up');
  const refusal = { status: 400, body: { code: 'P0001', message: 'hours_request_pending' } };
  // The first draft goes through and the second is refused. The loop ends there, so the third is
  // never sent and carries no error.
  backend.faults.next(SUBMIT, refusal, { nth: 2 });

  const { submitted, remaining, error } = await submitHoursDay(MONDAY);
  expect(submitted).toMatchObject([{ line: { key: lines[0]!.key }, proposed: { breakMinutes: 15 } }]);
  expect(remaining).toMatchObject([{ state: 'draft', error: 'hours_request_pending' }, { state: 'draft' }]);
  expect(error).toMatchObject({ message: 'hours_request_pending' });

  // Only a draft in the state "draft" can be removed, so this also proves that the refused one was
  // given back.
  await removeHoursDraft(remaining[0]!.requestId);
  expect(await submitHoursDay(MONDAY)).toMatchObject({
    submitted: [{ line: { key: lines[2]!.key } }],
    remaining: [],
  });
});

test('a correction of hours that have changed since is answered as a conflict', async () => {
  await phone.addShift();
  const [shift] = await crewWeek();
  await saveHoursDraft(shift!, earlier, 'Loaded the truck');
  // The draft holds the baseline token from before this change. The backend answers with a
  // conflict, which counts as an answer and not as a failure, so the draft is gone afterwards.
  await phone.sql("update time_entries set clock_out = clock_out + interval '1 hour'");
  expect(await submitHoursDay(MONDAY)).toMatchObject({ submitted: [{ status: 'conflict' }], remaining: [] });
});

test('a withdrawn request shows as such at once', async () => {
  await phone.addShift();
  const [shift] = await crewWeek();
  await saveHoursDraft(shift!, earlier, 'Loaded the truck');
  const { submitted } = await submitHoursDay(MONDAY);
  // Loaded before the withdrawal, so the copy has the request as it was until then. The new status
  // has to come from the withdrawal's own answer.
  await refreshHoursWeek(MONDAY);
  await withdrawHoursRequest(submitted[0]!);
  expect((await getCachedHoursWeek(MONDAY))?.requests).toMatchObject([{ status: 'withdrawn' }]);
});

test('what can’t be proposed is not kept, and 200 drafts are the most', async () => {
  await phone.addShift();
  const [shift] = await crewWeek();
  // Each row breaks one condition: a blank reason, one character too many, a break that a shift
  // can't have, a line that is still open in two ways, and another worker's line.
  const refused: [HoursLine, HoursValues, string][] = [
    [shift!, earlier, '  '],
    [shift!, earlier, 'x'.repeat(1001)],
    [shift!, { ...earlier, breakMinutes: 10 }, 'Late'],
    [{ ...shift!, running: true }, earlier, 'Late'],
    [{ ...shift!, provisional: true }, earlier, 'Late'],
    [{ ...shift!, workerId: office.id }, earlier, 'Late'],
  ];
  for (const draft of refused) await expect(saveHoursDraft(...draft)).rejects.toThrow('time_invalid_range');

  // Exactly 1000 characters are still accepted.
  const saved = await saveHoursDraft(shift!, earlier, 'x'.repeat(1000));
  // Together with `saved` these make 200 drafts, each for a line of its own. One more line would
  // be the 201st, while a new draft for `shift` takes the place of the old one and keeps the
  // number at 200.
  const many = Array.from({ length: 199 }, (_, day) => ({
    ...saved,
    reason: 'Late',
    line: { ...shift!, key: `shift:${day}` },
  }));
  await storage.set(`HOURS_DRAFTS_V1:AU:${owner.id}:${crew.id}`, JSON.stringify([saved, ...many]));
  const other = { ...shift!, key: `shift:${TUESDAY}` };
  await expect(saveHoursDraft(other, earlier, 'Late')).rejects.toThrow('hours_draft_full');
  const replaced = await saveHoursDraft(shift!, earlier, 'Later');
  expect(replaced.requestId).not.toBe(saved.requestId);
  expect(await getHoursDrafts()).toHaveLength(200);
});

test('the next load mends what the phone can’t read', async () => {
  await phone.addShift();
  const [shift] = await crewWeek();
  const draft = await saveHoursDraft(shift!, earlier, 'Loaded the truck');
  const member = `AU:${owner.id}:${crew.id}`;
  // Three kinds of damage: JSON that breaks off, an object where a list belongs, and a list with
  // one bad draft beside a good one. The load must drop the bad draft and keep the good one.
  await storage.set(`HOURS_WEEK_V1:${member}:${MONDAY}`, '{"startDay":');
  await storage.set(`HOURS_RECEIPTS_V1:${member}`, '{}');
  await storage.set(`HOURS_DRAFTS_V1:${member}`, JSON.stringify([{ line: null }, draft]));
  await expect(getCachedHoursWeek(MONDAY)).rejects.toThrow('time_storage_invalid');
  await expect(getHoursDrafts()).rejects.toThrow('time_storage_invalid');

  await refreshHoursWeek(MONDAY);
  expect((await getCachedHoursWeek(MONDAY))?.lines).toHaveLength(1);
  expect(await getHoursDrafts()).toEqual([draft]);
  expect((await submitHoursDay(MONDAY)).submitted).toHaveLength(1);
});

test.each([null, 'Etc/UTC'])(
  'a business whose zone is %s has the hours of the phone’s clock',
  async (tzid) => {
    await phone.sql('update profiles set tzid = $2 where id = $1', owner.id, tzid);
    await phone.signIn('crew');
    setCachedTzid(tzid);
    // Both values count as no zone of the business's own, so the week must carry the zone of the
    // device that runs the test.
    const phonesZone = Intl.DateTimeFormat().resolvedOptions().timeZone;
    expect(await refreshHoursWeek(MONDAY)).toMatchObject({ tzid: phonesZone });
  },
);

test('an answer that comes late replaces no newer week', async () => {
  await phone.signIn('crew');
  const LINES = { path: '/rest/v1/rpc/hours_lines' };
  const answer = backend.faults.next({ path: '/rest/v1/rpc/hours_requests' }, 'stall');
  const early = refreshHoursWeek(MONDAY);
  // The early load has its lines, none so far, and now waits only for the requests. The shift is
  // added after that, so the two loads differ.
  await until(() => expect(backend.faults.requests(LINES)).toMatchObject([{ status: 200 }]));
  await phone.addShift();
  await refreshHoursWeek(MONDAY);
  answer.release();
  // The early caller still gets what it read, but the copy keeps the newer week with its one line.
  expect((await early).lines).toEqual([]);
  expect((await getCachedHoursWeek(MONDAY))?.lines).toHaveLength(1);
});

test('a backend without these functions is named as the reason', async () => {
  await phone.signIn('crew');
  // PGRST202 is PostgREST's code for a function that it can't find.
  backend.faults.next({ path: /hours_lines/ }, { status: 404, body: { code: 'PGRST202', message: 'None' } });
  await expect(refreshHoursWeek(MONDAY)).rejects.toThrow('hours_backend_unavailable');
});
