import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { setCachedMemberPermissions, setCachedRole } from '@/core/identity';
import { aHomeJob } from '../../../../tests/support/homeJobs';
import { playHomeScreen } from '../../../../tests/support/homeScope';
import type { HomeJob } from '../types';
import { dayCounts } from './dayCounts';
import { MoneySummary } from './MoneySummary';
import type { SyncCounts } from './SyncBadge';

const home = playHomeScreen();
const done = { status: 'completed', assigned_to: 'sam' } as const;
const DAY = [
  aHomeJob({ ...done, price: 149.5, helper_id: 'tom' }),
  aHomeJob({ ...done, price: 55, payment_status: 'prepaid' }),
  aHomeJob({ ...done, price: 20, quote_visit_id: 'q' }),
  aHomeJob({ status: 'pending_sync', price: 90 }),
  aHomeJob({ status: 'skipped', price: 1000, assigned_to: 'tom' }),
  aHomeJob({ status: 'washed_out', price: 1000 }),
];

beforeEach(() => setCachedRole('admin'));
afterEach(cleanup);

function Summary({
  jobs = DAY,
  isOffline = false,
  isToday = true,
  ...sync
}: { jobs?: HomeJob[]; isOffline?: boolean; isToday?: boolean } & Partial<SyncCounts>) {
  return (
    <MoneySummary
      scope={{ ...home.useScope({ isOffline, dayCapacityMinutes: 480, dailyRevenueGoal: 299 }), isToday }}
      counts={dayCounts(jobs, undefined)}
      sync={{ queuedCount: 0, syncErrorCount: 0, openNotesCount: 0, ...sync }}
    />
  );
}

test.each([
  [
    'everyone',
    undefined,
    { earnedToday: 149.5, prepaidToday: 55, bookedToday: 294.5, bookedCount: 4 },
    [3, 6, 1],
  ],
  ['a helper, who earns nothing', 'tom', { earnedToday: 0, bookedToday: 149.5, bookedCount: 1 }, [1, 2, 0]],
  ['nobody', null, { earnedToday: 0, bookedToday: 90, bookedCount: 1 }, [0, 2, 1]],
])('the day of %s', (_case, filter, figures, doneAllPending) => {
  const { endOfDayStats, pendingJobs, ...counts } = dayCounts(DAY, filter);
  expect(counts).toMatchObject(figures);
  expect([endOfDayStats.completedCount, endOfDayStats.totalCount, pendingJobs.length]).toEqual(
    doneAllPending,
  );
});

test('amounts are whole, and the bar shows the way to the goal', () => {
  render(<Summary />);
  for (const text of ['$150', '+$55 prepaid', 'Booked (4): $295', /^3h work \+ ~/]) screen.getByText(text);
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('50');
});

test('what another day earned isn’t called today’s', () => {
  render(<Summary isToday={false} />);
  screen.getByText('Earned');
  expect(screen.queryByText('Earned today')).toBeNull();
});

test('office staff without the finances see how full the day is, and no money', () => {
  setCachedRole('office');
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  const { container } = render(<Summary />);
  expect(container.textContent).toMatch(/ \/ 16h {2}• {2}/);
  expect(container.textContent).not.toContain('$');
  expect(screen.queryByRole('progressbar')).toBeNull();
});

test.each([
  [{ isOffline: true }, 'OFFLINE NOTES', true],
  [{ isOffline: true, queuedCount: 2 }, 'OFFLINE NOTES • 2 PENDING', true],
  [{ openNotesCount: 3, queuedCount: 2 }, '3 offline notes waiting', true],
  [{ queuedCount: 2, syncErrorCount: 1 }, 'SYNCING 2…', false],
  [{ syncErrorCount: 1 }, '1 NOT SYNCED', false],
])('with %o an empty day says only "%s"', (state, text, opensNotes) => {
  render(<Summary jobs={[]} {...state} />);
  fireEvent.click(screen.getByText(text));
  expect(home.navigation.navigate.mock.calls).toEqual(opensNotes ? [['BushJournal']] : []);
  expect(screen.queryByText('Earned today')).toBeNull();
});
