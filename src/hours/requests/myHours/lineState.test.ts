/*
 * Checks the rules that decide what a line of hours shows and whether it can be edited. All cases
 * build on one ended shift and change only what matters to them, so a new field in the line needs
 * a value in one place.
 */
import { expect, test } from 'vitest';
import type { HoursDraft } from '../store';
import type { HoursLine, HoursRequest } from '../types';
import { lacksShiftStart, lineState, linesOf, mayEndLater, shiftMinutes } from './lineState';

/**
 * Eight hours without a break, so 480 minutes; the weekly sum below relies on it.
 */
const recorded = { start: '2025-04-07T07:00:00Z', end: '2025-04-07T15:00:00Z', breakMinutes: 0 };
const nothing = { start: null, end: null, breakMinutes: 0 };
const shift: HoursLine = {
  key: 'shift:1',
  targetKind: 'shift',
  targetId: '1',
  jobId: null,
  workerId: 'tom',
  day: '2025-04-07',
  title: '',
  address: null,
  source: 'crew',
  recorded,
  baselineToken: {},
  running: false,
  provisional: false,
};
/**
 * Same day and times as the shift, so only the kind and the key can explain a different result.
 */
const visit: HoursLine = { ...shift, key: 'visit:2', targetKind: 'visit' };

/**
 * Drafts propose a break of 1 minute and requests one of 2, which shows where a proposal came
 * from.
 */
const draftIn = (state: HoursDraft['state'], line = shift): HoursDraft => ({
  requestId: 'draft',
  line,
  proposed: { ...recorded, breakMinutes: 1 },
  reason: 'Late',
  state,
});
/**
 * The creation date serves as the id too. The cast leaves out fields that lineState doesn't read.
 */
const request = (status: HoursRequest['status'], createdAt: string) =>
  ({
    id: createdAt,
    line: shift,
    proposed: { ...recorded, breakMinutes: 2 },
    status,
    createdAt,
  }) as HoursRequest;

/**
 * Passed oldest first in the case about the newest answer, so that case fails if the sorting is
 * lost.
 */
const rejected = request('rejected', '2025-04-08');
const approved = request('approved', '2025-04-09');

// The arguments and results take their types from lineState itself. In the first case the draft
// belongs to the visit, so the shift stays untouched.
test.each<[string, Parameters<typeof lineState>, ReturnType<typeof lineState>]>([
  ['nothing was asked', [shift, [draftIn('draft', visit)], [], false], { canEdit: true }],
  [
    'a draft can be changed',
    [shift, [draftIn('draft')], [rejected], false],
    { draft: draftIn('draft'), proposed: draftIn('draft').proposed, canEdit: true },
  ],
  [
    'a draft that may have arrived is sent again first',
    [shift, [draftIn('retry')], [], false],
    { draft: draftIn('retry'), proposed: draftIn('retry').proposed, canEdit: false },
  ],
  [
    'the owner has not answered yet',
    [shift, [], [rejected, request('pending', '2025-04-10')], false],
    {
      pending: request('pending', '2025-04-10'),
      proposed: request('pending', '2025-04-10').proposed,
      canEdit: false,
    },
  ],
  [
    'the newest answer counts',
    [shift, [], [rejected, approved], false],
    { answered: approved, canEdit: true },
  ],
  ['a day is being sent', [shift, [], [], true], { canEdit: false }],
  ['still running', [{ ...shift, running: true }, [], [], false], { canEdit: false }],
  ['the end may still move', [{ ...shift, provisional: true }, [], [], false], { canEdit: false }],
])('%s', (_case, args, expected) => {
  // toEqual ignores keys that are undefined, so the expected objects name only what is set.
  expect(lineState(...args)).toEqual(expected);
});

test('a draft stays in its day when the backend no longer tells of its line', () => {
  // The first draft's line is also recorded and must appear once; the second exists only as a
  // draft and goes to the end.
  const drafts = [draftIn('draft'), draftIn('draft', { ...visit, key: 'visit:gone' })];
  expect(linesOf([shift, visit], shift.day, drafts).map(({ key }) => key)).toEqual([
    'shift:1',
    'visit:2',
    'visit:gone',
  ]);
  // Drafts of another day stay out, even when the day has no lines.
  expect(linesOf([], '2025-04-08', drafts)).toEqual([]);
});

test('work needs a shift that has begun', () => {
  // An empty day lacks nothing, as there is no work that would need a shift.
  expect(lacksShiftStart([])).toBe(false);
  expect(lacksShiftStart([shift, visit])).toBe(false);
  expect(lacksShiftStart([visit])).toBe(true);
  expect(lacksShiftStart([{ ...shift, recorded: nothing }, visit])).toBe(true);
  // After helping at a job, or only tapping Done, the empty shift is the only line.
  expect(lacksShiftStart([{ ...shift, recorded: nothing }])).toBe(true);
});

test('the week adds up its ended shifts alone', () => {
  const running = { ...shift, recorded: { ...recorded, end: null } };
  // The shift counts twice, 2 × 480 = 960. The visit is skipped for its kind, and the shift
  // without an end adds 0.
  expect(shiftMinutes([shift, visit, running, shift])).toBe(960);
});

test('the automatic clock-out can also move the end of an earlier day', () => {
  const baselineToken = { auto_clock_out: true };
  // The shift isn't provisional, so the token alone decides. The visit has the same token and is
  // still refused.
  expect(mayEndLater({ ...shift, baselineToken })).toBe(true);
  expect(mayEndLater({ ...visit, baselineToken })).toBe(false);
  expect(mayEndLater(shift)).toBe(false);
});
