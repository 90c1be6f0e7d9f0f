/*
 * Runs the owner's side of hour requests against a test backend: listing, deciding, the history
 * and the copies on the phone. Most tests start from `asked`, which leaves one pending request
 * with the owner signed in, and then inject a fault or change the data behind the phone's back.
 * The thread through them is the held decision: it is kept on the phone until the server's outcome
 * is known, and it must then be settled once, with whatever the server says. The last table checks
 * the merging of receipts with loaded rows by itself.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { NewRow } from '../../../local/rows';
import { storage } from '@/platform/storage';
import { subscribeJobTimes } from '@/timer/jobTimeChanges';
import { freshBackend } from '../../../tests/support/backend';
import { MONDAY } from '../../../tests/support/homeDay';
import { hoursPhone } from '../../../tests/support/hoursPhone';
import { people } from '../../../tests/support/people';
import { subscribeHoursRequests } from '../requestChanges';
import {
  decideHoursRequest,
  fetchHoursRequestCurrent,
  getCachedHoursHistory,
  getCachedHoursRequests,
  getHoursDecisionIntent,
  listHoursHistoryPage,
  listHoursRequests,
} from './decisions';
import { mergeReceipts } from './receipts';
import { saveHoursDraft, submitHoursDay } from './store';
import type { HoursRequest } from './types';
import { refreshHoursWeek } from './weeks';

const backend = freshBackend();
const phone = hoursPhone(backend);
const { owner, crew } = people;
/**
 * Limits an injected fault to the call that sends a decision.
 */
const DECIDE = { path: '/rest/v1/rpc/hours_decide' };

/** The crew member asks to begin Monday's shift half an hour earlier; the owner is signed in again. */
async function asked(): Promise<HoursRequest> {
  await phone.addShift();
  await phone.signIn('crew');
  const [shift] = (await refreshHoursWeek(MONDAY)).lines;
  // Only the start differs from what was recorded, so the other values can't cause a change of
  // their own.
  const earlier = { ...shift!.recorded, start: `${MONDAY}T06:30:00+10:00` };
  await saveHoursDraft(shift!, earlier, 'Loaded the truck');
  await submitHoursDay(MONDAY);
  await phone.signIn('owner');
  const [request] = await listHoursRequests();
  return request!;
}

/**
 * Reads the server's table directly, past the phone's copies, to show what a decision really did
 * to the hours.
 */
const startOfShift = async () =>
  (
    await phone.sql(
      "select to_char(clock_in at time zone 'Australia/Brisbane', 'HH24:MI') as start from time_entries",
    )
  )[0].start;

/** Decided requests, each sent a minute after the one before. */
const decidedRows = (count: number, label = 'Shift'): NewRow<'hours_requests'>[] =>
  Array.from({ length: count }, (_, minute) => ({
    business_id: owner.id,
    worker_id: crew.id,
    target_kind: 'shift',
    scheduled_date: MONDAY,
    reason: 'Late',
    label,
    base: {},
    start_at: `${MONDAY}T07:00:00Z`,
    end_at: `${MONDAY}T15:00:00Z`,
    status: 'approved',
    submitted_at: new Date(Date.parse(MONDAY) + minute * 60_000).toISOString(),
  }));

test('an approval whose answer was lost is confirmed after a restart, not made again', async () => {
  const request = await asked();
  expect(request).toMatchObject({ status: 'pending', conflict: false, workerName: crew.full_name });
  const news = { times: vi.fn(), requests: vi.fn() };
  onTestFinished(subscribeJobTimes(news.times));
  onTestFinished(subscribeHoursRequests(news.requests));

  // The decision is made on the server, but the phone sees a failure and can't tell the two apart.
  backend.faults.next(DECIDE, 'lost-answer');
  await expect(decideHoursRequest(request, 'approved', ' Fine ')).rejects.toThrow();
  // The decision is held with its reason trimmed, which is why " Fine " and the later "Fine" count
  // as the same one.
  expect(await getHoursDecisionIntent(request.id)).toEqual({ action: 'approved', reason: 'Fine' });
  // While an approval is held, a rejection is refused: the first one may already have taken
  // effect.
  await expect(decideHoursRequest(request, 'rejected', 'No')).rejects.toThrow('hours_draft_in_flight');
  // Nobody is told of new times as long as the outcome is unknown.
  expect(news.times).not.toHaveBeenCalled();

  // The same action and reason again settles the held decision. The listeners hear of it once, not
  // once per attempt.
  const decided = await decideHoursRequest(request, 'approved', 'Fine');
  expect(decided).toMatchObject({ status: 'approved', reviewReason: 'Fine', reviewerName: owner.full_name });
  expect(await startOfShift()).toBe('06:30');
  expect(await getHoursDecisionIntent(request.id)).toBeNull();
  expect([news.times.mock.calls.length, news.requests.mock.calls.length]).toEqual([1, 1]);
  // The copies have the decision without another load.
  expect(await getCachedHoursRequests()).toEqual([decided]);
  expect((await getCachedHoursHistory()).requests).toEqual([decided]);
});

test('what was decided on another phone counts', async () => {
  const request = await asked();
  const other = await backend.clientFor('owner');
  const decision = { p_decision_id: crypto.randomUUID(), p_action: 'rejected', p_reason: 'You began at 7' };
  // Sent by a second client, so the first phone knows nothing of it and still has the request as
  // pending.
  await other
    .rpc('hours_decide', { p_business_id: owner.id, p_request_id: request.id, ...decision })
    .throwOnError();
  // The owner approves here, yet gets the rejection that was made first. The result is the
  // server's, so callers must read its status and not assume their own action.
  expect(await decideHoursRequest(request, 'approved')).toMatchObject({
    status: 'rejected',
    reviewReason: 'You began at 7',
  });
  expect(await getHoursDecisionIntent(request.id)).toBeNull();
  expect(await startOfShift()).toBe('07:00');
});

test('a held approval of hours that have changed since can still be settled', async () => {
  const request = await asked();
  // While nothing has changed, the latest hours equal those that the request was based on.
  expect(await fetchHoursRequestCurrent(request)).toMatchObject({
    conflict: false,
    latest: request.line.recorded,
  });
  backend.faults.next(DECIDE, 'cut');
  await expect(decideHoursRequest(request, 'approved')).rejects.toThrow();
  // The approval never took effect, and the shift now begins at 08:00 instead of 07:00.
  await phone.sql("update time_entries set clock_in = clock_in + interval '1 hour'");

  const present = await fetchHoursRequestCurrent(request);
  expect(present.conflict).toBe(true);
  // Compared as instants, because the server may write the same moment with another offset.
  expect(Date.parse(present.latest!.start!)).toBe(Date.parse(`${MONDAY}T08:00+10:00`));
  // A conflict is a final outcome too: it clears the held decision and leaves the changed hours at
  // 08:00.
  expect(await decideHoursRequest(present, 'approved')).toMatchObject({ status: 'conflict' });
  expect(await getHoursDecisionIntent(request.id)).toBeNull();
  expect(await startOfShift()).toBe('08:00');

  await phone.sql('delete from time_entries');
  // For a deleted shift, `latest` is still an object, with a null start.
  expect(await fetchHoursRequestCurrent(request)).toMatchObject({ conflict: true, latest: { start: null } });
});

test('only the owner reviews, and a rejection needs a reason', async () => {
  const request = await asked();
  // A blank reason and one of 1001 characters are both refused for a rejection.
  for (const reason of [' ', 'x'.repeat(1001)]) {
    await expect(decideHoursRequest(request, 'rejected', reason)).rejects.toThrow('time_invalid_range');
  }
  await phone.signIn('office');
  // Forgets the requests made so far, so that the check at the end sees only those of the refused
  // calls.
  backend.faults.reset();
  const refused = [
    listHoursRequests,
    listHoursHistoryPage,
    getCachedHoursRequests,
    getCachedHoursHistory,
    () => getHoursDecisionIntent(request.id),
    () => decideHoursRequest(request, 'approved'),
    () => fetchHoursRequestCurrent(request),
  ];
  for (const call of refused) await expect(call()).rejects.toThrow('time_not_allowed');
  // The refusals happen on the phone: nothing about hours was sent.
  expect(backend.faults.requests({ path: /hours/ })).toEqual([]);
});

test('the history comes in pages, and its first one without a connection too', async () => {
  // These rows are too long for the phone's storage.
  await backend.insert('hours_requests', decidedRows(51, 'x'.repeat(9000)));
  const first = await listHoursHistoryPage();
  expect(first.requests).toHaveLength(50);
  // A page's cursor is the id of its last request. With 51 rows, the first page holds 50 and the
  // second holds one, with a null cursor to mark the end.
  expect(first.after).toBe(first.requests[49]!.id);
  const last = await listHoursHistoryPage(first.after!);
  expect([last.requests.length, last.after]).toEqual([1, null]);
  await expect(listHoursHistoryPage('first')).rejects.toThrow('time_invalid_range');

  const kept = await getCachedHoursHistory();
  // The phone keeps as many rows from the front of the page as fit.
  expect(kept.requests.length).toBeLessThan(50);
  expect(kept.requests).toEqual(first.requests.slice(0, kept.requests.length));
  // The cursor of the kept copy belongs to its own last row, not to the full page. Loading on from
  // it therefore leaves no gap after the rows that were kept.
  const rest = await listHoursHistoryPage(kept.after!);
  expect(rest.requests[0]!.id).toBe(first.requests[kept.requests.length]!.id);
});

test('the next load mends what the phone can’t read', async () => {
  const request = await asked();
  const member = `AU:${owner.id}:${owner.id}`;
  // The text is valid JSON, but a number is not a valid entry, so the reading has to check the
  // content as well.
  for (const name of ['DECISIONS', 'RECEIPTS', 'REQUESTS'])
    await storage.set(`HOURS_${name}_V1:${member}`, '[7]');
  // Unreadable storage is reported as an error, not passed off as an empty list, until a load from
  // the server replaces it.
  await expect(getHoursDecisionIntent(request.id)).rejects.toThrow('time_storage_invalid');
  await expect(getCachedHoursRequests()).rejects.toThrow('time_storage_invalid');
  await listHoursRequests();
  expect(await getHoursDecisionIntent(request.id)).toBeNull();
  expect(await getCachedHoursRequests()).toMatchObject([{ id: request.id }]);
  expect(await decideHoursRequest(request, 'approved')).toMatchObject({ status: 'approved' });
});

test.each([
  [
    'a later decision',
    { status: 'conflict', reviewedAt: '2025-04-07T10:00Z' },
    { status: 'approved', reviewedAt: '2025-04-07T11:00Z' },
    'approved',
  ],
  [
    'a decision by a slower clock',
    { status: 'pending', createdAt: '2025-04-07T12:00Z' },
    { status: 'approved', reviewedAt: '2025-04-07T11:00Z' },
    'approved',
  ],
  [
    'what was sent before the decision',
    { status: 'approved', reviewedAt: '2025-04-07T11:00Z' },
    { status: 'pending' },
    'approved',
  ],
  [
    'a decision without a readable time',
    { status: 'rejected', reviewedAt: '2025-04-07T11:00Z' },
    { status: 'approved', reviewedAt: 'today' },
    'rejected',
  ],
] as const)('a receipt beside the loaded row: %s', (_case, row, receipt, status) => {
  // The cast allows a request with just the fields that these cases use.
  const request = { id: 'a', createdAt: '2025-04-07T09:00Z', reviewedAt: null } as HoursRequest;
  const other = { ...request, id: 'b' };
  // The second request has no receipt, so it must come through unchanged and in its place.
  const merged = mergeReceipts([{ ...request, ...row }, other], [{ ...request, ...receipt }]);
  // The expected status picks which side should win, the receipt or the row. A decision beats a
  // pending state even when its time is earlier, as 11:00 against 12:00 shows; between two
  // decisions, the later readable time wins.
  expect(merged).toEqual([{ ...request, ...(status === receipt.status ? receipt : row) }, other]);
});
