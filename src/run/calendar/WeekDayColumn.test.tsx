/*
 * Tests a day column together with the real job card inside it, by their visible text and spoken
 * names. A helper draws the column with defaults that a test overrides. After each test the page
 * and the cached identity are cleared, so no role or permission carries over to the next.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  clearAllAuthCaches,
  setCachedCountry,
  setCachedMemberPermissions,
  setCachedRole,
} from '@/core/identity';
import { formatJobFromDB } from '@/jobs/job';
import { getDayCapacity } from '@/scheduling/capacity';
import { WeekDayColumn, type WeekDayColumnProps } from './WeekDayColumn';

beforeEach(() => setCachedCountry('US'));
afterEach(() => {
  cleanup();
  clearAllAuthCaches();
});

/**
 * The name doubles as the id. The price of 44.5 makes rounding visible, as cards show 45.
 */
const job = (name: string) => formatJobFromDB({ id: name, client_name: name, price: 44.5 });

/**
 * A test that passes jobs, even an empty list, gets 95 booked minutes, shown as "1h 35m". The
 * others get a day without bookings.
 */
const show = (props: Partial<WeekDayColumnProps>) =>
  render(
    <WeekDayColumn
      isoDate="2026-03-09"
      jobs={[]}
      capacity={getDayCapacity(props.jobs ? 95 : 0)}
      columnWidth={110}
      columnHeight={500}
      isToday={false}
      moveMode={false}
      movingJobId={null}
      onTapJob={() => {}}
      onDrop={() => {}}
      {...props}
    />,
  ).container;

// Texts of neighbouring elements run together: "Mon 91" is the title "Mon 9" and a count of 1.
// Widths 110 and 109 lie on either side of the limit for the capacity phrase. A day both loading
// and unavailable says that it is loading.
test.each([
  ['free', {}, 'Mon 9Wide openFree'],
  ['free and narrow', { columnWidth: 109 }, 'Mon 9—Free'],
  ['not loaded yet', { loading: true, unavailable: true }, 'Mon 9—Loading schedule…'],
  ['unknown without a network', { unavailable: true }, 'Mon 9—Offline · no saved jobs'],
  ['known from the phone', { jobs: [job('Ada')], unavailable: true }, 'Mon 91Plenty of room · 1h 35mAda'],
  ['busy and narrow', { jobs: [job('Ada')], columnWidth: 109 }, 'Mon 911h 35mAda'],
])('a day that is %s', (_case, props, expected) => {
  expect(show(props).textContent).toContain(expected);
});

// Two jobs give three slots, 0 to 2, with the moving job counted. An empty day has one slot and
// doesn't call itself free.
test.each([
  [[], [0]],
  [
    [job('Ada'), job('Bea')],
    [0, 1, 2],
  ],
])('while a job is moved there is a slot at each place: %#', (jobs, places) => {
  const onDrop = vi.fn();
  const column = show({ jobs, moveMode: true, movingJobId: 'Ada', onDrop });
  for (const slot of screen.getAllByRole('button', { name: /^Move to Mon 9/ })) fireEvent.click(slot);
  expect(onDrop.mock.calls).toEqual(places.map((place) => ['2026-03-09', place]));
  expect(column.textContent).not.toContain('Free');
});

test('a locked job that clashes says both', () => {
  show({ jobs: [{ ...job('Ada'), fixed_start_time: '08:30:00', overlap_warning: 'clash' }] });
  expect(screen.getByRole('button').getAttribute('aria-label')).toBe(
    'Ada, 8:30 AM · Locked, Check this placement against the locked appointments., Service, Pending, $45',
  );
});

// Both rights are withheld in each case, so the role alone makes the difference.
test.each([
  ['admin', true],
  ['office', false],
  ['operator', false],
])('the price for an %s without the right to the finances', (role, isShown) => {
  // Replaces the country set before each test, hence the pound sign.
  setCachedCountry('GB');
  setCachedRole(role);
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  expect(show({ jobs: [job('Ada')] }).textContent.includes('£45')).toBe(isShown);
});
