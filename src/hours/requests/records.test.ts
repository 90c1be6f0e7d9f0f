/*
 * Checks how a backend answer becomes a request, when that request conflicts with its record, and
 * which times may be proposed. The parsing cases spread a few changed fields over one valid `row`,
 * so a result can only come from the fields that a case names. The reader passed as second
 * argument matters too, since the parser refuses rows that this member may not see. The cases for
 * times call the validators directly and need no row.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  hoursWorkingMinutes,
  isLine,
  isRequest,
  json,
  parseRequest,
  resolveHoursValues,
  validateHoursValues,
} from './records';

const business = '00000000-0000-4000-8000-000000000001';
const worker = '00000000-0000-4000-8000-000000000003';
const colleague = '00000000-0000-4000-8000-000000000002';
/**
 * The capital letters are kept: the id is checked but not normalized, so it appears in the line's
 * key exactly as written here.
 */
const target = '00000000-0000-4000-8000-0000000000AA';

/**
 * The inner `label` is there for the conflict cases. Only the outer label is left out when
 * snapshots are compared.
 */
const base = {
  exists: true,
  start_at: '2024-05-01T07:00:00+00:00',
  end_at: '2024-05-01T15:00:00+00:00',
  break_minutes: 0,
  source: 'crew',
  label: 'Ada Fern',
  more: { label: 'inner' },
};
/**
 * Proposes a start half an hour before the recorded one and a break of 15 minutes. Optional fields
 * such as `worker_name` are absent, which the parser must accept.
 */
const row = {
  id: '00000000-0000-4000-8000-0000000000BB',
  business_id: business,
  worker_id: worker,
  target_kind: 'visit',
  target_id: target,
  scheduled_date: '2024-05-01',
  base,
  start_at: '2024-05-01T06:30:00+00:00',
  end_at: '2024-05-01T15:00:00+00:00',
  break_minutes: 15,
  reason: 'Loaded the truck',
  status: 'pending',
  submitted_at: '2024-05-02T08:00:00+00:00',
};
/**
 * The owner is the member whose user id equals the business id. The parser admits that id and the
 * row's own worker.
 */
const asOwner = { userId: business, businessId: business };
const asWorker = { userId: worker, businessId: business };

test('a request with its line, as the worker saw it', () => {
  // The newer snapshot has a number as its end. This makes it differ from `base`, hence the
  // conflict, while `latest.end` becomes null because only texts are taken as times.
  const request = parseRequest({ ...row, worker_name: 'Tom', latest_base: { ...base, end_at: 5 } }, asWorker);
  expect(request).toMatchObject({
    workerName: 'Tom',
    line: {
      key: `visit:${target}`,
      title: 'Ada Fern',
      address: null,
      source: 'crew',
      recorded: { start: base.start_at, end: base.end_at, breakMinutes: 0 },
      baselineToken: base,
    },
    proposed: { start: row.start_at, end: row.end_at, breakMinutes: 15 },
    latest: { start: base.start_at, end: null, breakMinutes: 0 },
    conflict: true,
  });
  // It comes back from the phone's storage.
  expect(isRequest(JSON.parse(JSON.stringify(request)))).toBe(true);
  // The token may hold any JSON value, so `isLine` tests only that the key is present. Without it
  // a stored line is refused, and with the line its request.
  const { baselineToken: _, ...incomplete } = request.line;
  expect(isLine(incomplete)).toBe(false);
  expect(isRequest({ ...request, line: incomplete })).toBe(false);
  // Without a target id the key falls back to the day.
  expect(parseRequest({ ...row, target_id: null }, asOwner).line.key).toBe('visit:2024-05-01');
});

// The names are tried in order with `??`, which passes over null and missing fields only. The
// number 5 therefore stops the search before `clock_out`, and is then read as null.
test.each([
  ['named as in their table', { clock_out: 'then' }, 'then'],
  ['empty at first', { end_at: null, departed_at: 'then' }, 'then'],
  ['no text', { end_at: 5, clock_out: 'then' }, null],
])('a recorded end that is %s', (_which, snapshot, end) => {
  // The snapshot replaces `base` as a whole; a merge would leave its `end_at` in place and hide
  // the other names.
  expect(parseRequest({ ...row, base: snapshot }, asOwner).line.recorded.end).toBe(end);
});

// The first two are well formed but not for this reader; the rest fail the schema. Reading as the
// worker is essential for the colleague's row, which the owner may see.
test.each([
  ['of another business', { business_id: colleague }],
  ['of a colleague', { worker_id: colleague }],
  ['with half a minute', { break_minutes: 2.5 }],
  ['with a list for a record', { base: [] }],
  ['without a time', { end_at: null }],
  ['of an unknown kind', { target_kind: 'job' }],
])('a request %s is refused', (_which, fields) => {
  expect(() => parseRequest({ ...row, ...fields }, asWorker)).toThrow('hours_response_invalid');
});

/**
 * Taken out so that the first case below can put `exists` last: the same fields in another order.
 */
const { exists, ...others } = base;

// Snapshots are compared only while a request is pending, so a change after approval is no
// conflict. The status `conflict` counts even without a snapshot, whereas a pending request with
// an unknown record is taken to fit.
test.each([
  ['unchanged, in another order', {}, { ...others, exists }, false],
  ['of a renamed client', {}, { ...base, label: 'Ada Elm', address: '2 Elm Rd' }, false],
  ['with a changed label inside', {}, { ...base, more: { label: 'other' } }, true],
  ['that is gone', {}, { ...base, exists: false }, true],
  ['that is unknown', {}, undefined, false],
  ['changed after its approval', { status: 'approved' }, { ...base, end_at: null }, false],
  ['that the backend found changed', { status: 'conflict' }, undefined, true],
])('a request for a record %s', (_which, fields, latest_base, conflict) => {
  expect(parseRequest({ ...row, ...fields, latest_base }, asOwner).conflict).toBe(conflict);
});

test('only what JSON can hold is copied', () => {
  expect(json({ a: [undefined, { b: true }] })).toEqual({ a: [null, { b: true }] });
  expect(() => json({ a: [() => 1] })).toThrow('hours_response_invalid');
});

// Runs after a failed test as well, so the fixed clock can't leak into the tests that follow.
afterEach(() => void vi.useRealTimers());

// The limits are inclusive, so most come as a pair: the last value that passes and the first that
// doesn't. 21:00+02:00 is 19:00Z, exactly 12 hours after 07:00Z. A missing or zoneless stamp gives
// NaN, which fails every comparison. `as const` keeps the kinds as literal types, as the validator
// requires.
test.each([
  ['a whole day', 'shift', '2024-05-01T07:00:00Z', '2024-05-02T07:00:00z', 0, true],
  ['more than a day', 'shift', '2024-05-01T07:00:00Z', '2024-05-02T07:01:00Z', 0, false],
  ['a break in a shift', 'shift', '2024-05-01T07:00:00Z', '2024-05-01T08:00:00Z', 1, false],
  ['12 hours', 'visit', '2024-05-01T07:00:00Z', '2024-05-01T21:00:00+02:00', 0, true],
  ['more than 12 hours', 'visit', '2024-05-01T07:00:00Z', '2024-05-01T19:01:00Z', 0, false],
  ['nothing but a break', 'job_timer', '2024-05-01T07:00:00Z', '2024-05-01T08:00:00Z', 60, true],
  ['a longer break', 'job_timer', '2024-05-01T07:00:00Z', '2024-05-01T08:00:00Z', 61, false],
  ['no length', 'visit', '2024-05-01T07:00:00Z', '2024-05-01T07:00:00Z', 0, false],
  ['no end', 'visit', '2024-05-01T07:00:00Z', null, 0, false],
  ['no zone', 'visit', '2024-05-01T07:00:00Z', '2024-05-01T08:00:00', 0, false],
  ['a zone without a colon', 'visit', '2024-05-01T07:00:00Z', '2024-05-01T08:00:00+0000', 0, false],
  ['an end 5 minutes ahead', 'visit', '2024-05-03T11:00:00Z', '2024-05-03T12:05:00Z', 0, true],
  ['an end 6 minutes ahead', 'visit', '2024-05-03T11:00:00Z', '2024-05-03T12:06:00Z', 0, false],
] as const)('%s may be proposed for a %s: %s to %s', (_what, kind, start, end, breakMinutes, isValid) => {
  // It is noon for the validator, so an end at 12:05 passes and one at 12:06 doesn't. Only `Date`
  // is replaced; real timers keep running.
  vi.useFakeTimers({ now: Date.parse('2024-05-03T12:00:00Z'), toFake: ['Date'] });
  expect(validateHoursValues(kind, { start, end, breakMinutes })).toBe(isValid);
});

test('typed times of a night shift', () => {
  // London is an hour ahead of UTC in May, so 22:00 becomes 21:00Z. Unless the end is moved to the
  // next day, 02:00 lies 20 hours before the start and the negative length is refused.
  const typed = (endsNextDay: boolean) =>
    resolveHoursValues('2024-05-01', '22:00', '02:00', endsNextDay, 0, 'shift', 'Europe/London');
  expect(typed(false)).toBeNull();
  const values = typed(true)!;
  expect(values).toEqual({
    start: '2024-05-01T21:00:00.000Z',
    end: '2024-05-02T01:00:00.000Z',
    breakMinutes: 0,
  });
  expect(hoursWorkingMinutes(values)).toBe(240);
});
