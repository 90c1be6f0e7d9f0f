import { expect, test } from 'vitest';
import {
  getSetAsideConfig,
  nextDueRow,
  normalisePct,
  recentPastDueRow,
  resolveSetAsidePct,
  type ServerPct,
  setAsideAmount,
  setAsideWindows,
  TAX_SET_ASIDE_CONFIG,
  taxYearContaining,
} from './setAside';

const { US, AU, GB } = TAX_SET_ASIDE_CONFIG;

test('where it is offered', () => {
  expect(['AU', 'UK', 'GB', 'NZ', 'toString', null].map((country) => getSetAsideConfig(country))).toEqual([
    AU,
    GB,
    GB,
    null,
    null,
    null,
  ]);
});

test('payments are due as the authorities publish them, off weekends and holidays', () => {
  expect(US.dueDates.map(({ due }) => due).join(' ')).toBe(
    '2026-09-15 2027-01-15 2027-04-15 2027-06-15 2027-09-15 2028-01-18 2028-04-18',
  );
  expect(AU.dueDates.map(({ due }) => due).join(' ')).toBe(
    '2026-10-28 2027-03-02 2027-04-28 2027-07-28 2027-10-28 2028-02-28 2028-04-28',
  );
  expect(GB.dueDates.map(({ due }) => due).join(' ')).toBe('2027-01-29 2027-07-30 2028-01-31 2028-07-31');
});

test.each([
  ['2027-01-15', 'us-2026-q4', undefined],
  ['2027-01-16', 'us-2027-q1', 'us-2026-q4'],
  ['2027-01-29', 'us-2027-q1', 'us-2026-q4'],
  ['2027-01-30', 'us-2027-q1', undefined],
  ['2028-05-01', undefined, 'us-2028-q1'],
])('on %s the next payment is %s, and the last one %s', (today, next, last) => {
  expect([nextDueRow(US, today)?.id, recentPastDueRow(US, today)?.id]).toEqual([next, last]);
});

test.each([
  ['2027-04-05', { start: '2026-04-06', end: '2027-04-05' }],
  ['2027-04-06', { start: '2027-04-06', end: '2028-04-05' }],
])('%s lies in the British tax year %o', (day, expected) => {
  expect(taxYearContaining(GB, day)).toEqual(expected);
});

test.each([
  ['AU', '2026-11-15', 'au-2027-q2', '2026-10-01', '2026-07-01', false],
  ['US', '2027-02-15', 'us-2027-q1', '2027-01-01', '2027-01-01', true],
  ['GB', '2026-11-15', 'uk-2027-01', undefined, '2026-04-06', false],
  ['GB', '2027-04-06', 'uk-2027-07', undefined, '2027-04-06', false],
  ['US', '2028-05-01', undefined, undefined, '2028-01-01', false],
] as const)('what counts in %s on %s', (country, today, id, periodStart, yearStart, sameWindow) => {
  expect(setAsideWindows(TAX_SET_ASIDE_CONFIG[country], today)).toMatchObject({
    due: id ? { id } : null,
    period: periodStart ? { start: periodStart, end: today } : null,
    yearToDate: { start: yearStart, end: today },
    sameWindow,
  });
});

test('a payment made after its period and tax year counts all of them', () => {
  expect(setAsideWindows(AU, '2027-07-10')).toMatchObject({
    due: { id: 'au-2027-q4' },
    period: { start: '2027-04-01', end: '2027-06-30' },
    yearToDate: { start: '2026-07-01', end: '2027-06-30' },
  });
});

test.each([
  [60.4, 60],
  [60.5, null],
  [12.5, 13],
  [-0.4, 0],
  [-1, null],
  [' 25 ', 25],
  ['', null],
  [' ', null],
  ['12%', null],
  [null, null],
  [true, null],
  [Number.NaN, null],
])('the percentage of %j is %j', (value, expected) => {
  expect(normalisePct(value, AU)).toBe(expected);
});

test.each([
  [999.99, 15, 150],
  [1000, 0, 0],
  [-50, 15, 0],
  [Number.NaN, 15, 0],
  [1000, null, null],
])('of a profit of %d at %j %% it is %j', (profit, pct, expected) => {
  expect(setAsideAmount(profit, pct)).toBe(expected);
});

const at = (pct: number | null): ServerPct => ({ kind: 'row', pct });
const none: ServerPct = { kind: 'none' };
const unavailable: ServerPct = { kind: 'unavailable' };

test.each<[string, pct: number | null, pctDirty: boolean, ServerPct, mayEdit: boolean, expected: string]>([
  ['the owner’s change goes to the backend', 30, true, at(25), true, '30 push'],
  ['and waits while that can’t be reached', 30, true, unavailable, true, '30'],
  ['a cleared choice, too, is a change', null, true, at(25), true, 'null push'],
  ['a choice of another phone counts', 30, false, at(25), true, '25 adopt'],
  ['nothing has changed', 25, false, at(25), true, '25'],
  ['the backend has none yet', 30, false, none, true, '30 push'],
  ['nobody has chosen', null, false, none, true, 'null'],
  ['without a connection', 30, false, unavailable, true, '30'],
  ['office staff see the owner’s', 30, true, at(25), false, '25'],
  ['and none of their own', 30, true, none, false, 'null'],
])('%s', (_case, pct, pctDirty, server, mayEdit, expected) => {
  const { push, adoptServer, ...resolved } = resolveSetAsidePct({ pct, pctDirty }, server, mayEdit);
  expect(`${resolved.pct}${push ? ' push' : ''}${adoptServer ? ' adopt' : ''}`).toBe(expected);
});
