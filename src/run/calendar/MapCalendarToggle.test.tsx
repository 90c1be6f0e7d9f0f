/*
 * Tests the home panel's bar, month marks, week and map. The workload request, the week data hook
 * and the day column are replaced, so a test decides what a month's load returns and sees which
 * jobs reach which day. A highlight is read from the background of the day's button. Before each
 * test the clock and the cached identity are set, with Sunday 15 March 2026 as today.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedCountry, setCachedTzid } from '@/core/identity';
import { getDayCapacity } from '@/scheduling/capacity';
import {
  fetchQuickAddWorkload,
  type QuickAddWorkload,
  type WorkloadJob,
} from '@/scheduling/quickAddWorkload';
import { setClock } from '../../../tests/support/clock.ts';
import { button } from '../../../tests/support/taps.ts';
import { MapCalendarToggle } from './MapCalendarToggle';
import { monthMarks } from './monthMarks';
import type { WeekDayColumnProps } from './WeekDayColumn';

vi.mock('@/scheduling/quickAddWorkload');
const fetchMonth = vi.mocked(fetchQuickAddWorkload);

/**
 * One object serves all drawings, so `recenter` and `refresh` keep their identity and the panel's
 * effects run again only for a new date or key. The two jobs belong to different members, one
 * through `helper_id` and one through `assigned_to`.
 */
const week = {
  jobsByDay: {
    '2026-03-15': [
      { id: 'own', helper_id: 'jo' },
      { id: 'other', assigned_to: 'kim' },
    ],
  },
  capacityForDay: () => getDayCapacity(0, 480),
  recenter: vi.fn(),
  refresh: vi.fn(),
};
// Vitest lifts this call above the constants, so the factory must not read `week` itself. It
// returns a function that reads it later, when the panel is drawn.
vi.mock('./weekData', () => ({ useWeekData: () => week }));
vi.mock('./WeekDayColumn', () => ({
  WeekDayColumn: ({ isoDate, jobs }: WeekDayColumnProps) => (
    <li>{[isoDate, ...jobs.map((job) => job.id)].join(' ')}</li>
  ),
}));

const workload = (jobsByDate: Record<string, Partial<WorkloadJob>[]>) =>
  ({ jobsByDate, capacity: {}, inactiveDows: new Set() }) as QuickAddWorkload;
const pending = { status: 'pending', assigned_to: 'jo' } as const;

const panel = (props: Partial<ComponentProps<typeof MapCalendarToggle>> = {}) => (
  <MapCalendarToggle
    mode="calendar"
    expanded
    onToggle={() => {}}
    onExpandToggle={() => {}}
    selectedDate="2026-03-15"
    onDateSelect={() => {}}
    markers={[]}
    homeCoords={{ lat: 1, lng: 1 }}
    {...props}
  />
);
/**
 * Compares the red, green and blue parts only, so the notation around them doesn't matter.
 */
const isAmber = (day: RegExp) => /253, 230, 138/.test(button(day).style.backgroundColor);

beforeEach(() => {
  setClock('2026-03-15T09:00[America/Denver]');
  setCachedBusinessId('sam');
  setCachedCountry('US');
  setCachedTzid('America/Denver');
  // The reset also drops answers that an earlier test queued but didn't use. By default a month
  // has no jobs.
  fetchMonth.mockReset().mockResolvedValue(workload({}));
});

// The expected pair is dot, then highlight. Pending work of a past day gets both, today's only the
// dot. In the last case the chosen member's job is done and the pending one is Kim's, so the crew
// filter must hold for the highlight too.
test.each<[string, string, Partial<WorkloadJob>[], [boolean, boolean]]>([
  ['left undone', '2026-03-14', [pending], [true, true]],
  ['to do today', '2026-03-15', [pending], [true, false]],
  ["another member's", '2026-03-14', [{ ...pending, assigned_to: 'kim' }], [false, false]],
  [
    "done, but for another member's",
    '2026-03-14',
    [
      { ...pending, status: 'completed' },
      { ...pending, assigned_to: 'kim' },
    ],
    [true, false],
  ],
])('dot and highlight of work that is %s', (_case, day, jobs, expected) => {
  const mark = monthMarks(workload({ [day]: jobs }), {
    businessId: 'sam',
    today: '2026-03-15',
    crewFilter: 'jo',
  })[day];
  expect([!!mark?.dotColor, !!mark?.highlight]).toEqual(expected);
});

test('folded, it is its bar alone, on which a mode button does not unfold it', () => {
  const heard: string[] = [];
  render(
    panel({ expanded: false, onToggle: (mode) => heard.push(mode), onExpandToggle: () => heard.push('bar') }),
  );
  // The three are the bar itself, Map and Month. Week is missing because `enableWeek` isn't
  // passed.
  expect(screen.getAllByRole('button')).toHaveLength(3);
  for (const name of ['Map', 'Month', 'Show calendar']) fireEvent.click(button(name));
  expect(heard).toEqual(['map', 'calendar', 'bar']);
  expect(fetchMonth).not.toHaveBeenCalled();
});

test('the marks follow a reload but not a mere drawing, and outlast a failure', async () => {
  fetchMonth
    .mockResolvedValueOnce(workload({ '2026-03-02': [pending] }))
    .mockRejectedValue(new Error('Offline'));
  const { rerender } = render(panel());
  // The callbacks, markers and coordinates are new objects with the same content. They must not
  // cause a second request.
  await act(async () => rerender(panel()));
  expect(fetchMonth.mock.calls).toEqual([['sam', '2026-03-01', '2026-03-31']]);
  // This second request is rejected, and 2 March must keep the highlight that the first one gave
  // it.
  await act(async () => rerender(panel({ refreshKey: 1 })));
  expect([fetchMonth.mock.calls.length, isAmber(/March 2,/)]).toEqual([2, true]);
  // The selected day's button doesn't show the highlight colour.
  await act(async () => rerender(panel({ selectedDate: '2026-03-02' })));
  expect(isAmber(/March 2,/)).toBe(false);
});

test('of two quick turns of the month, the later one counts', async () => {
  const february = Promise.withResolvers<QuickAddWorkload>();
  render(panel());
  // Queued after the first drawing, whose March request has taken the default answer. The first of
  // these therefore goes to February and the second to January.
  fetchMonth
    .mockReturnValueOnce(february.promise)
    .mockResolvedValueOnce(workload({ '2026-01-05': [pending] }));
  fireEvent.click(button('Previous month'));
  await act(async () => fireEvent.click(button('Previous month')));
  // February answers last, with no jobs. If the latest arrival won, it would wipe out the mark of
  // 5 January.
  await act(async () => february.resolve(workload({})));
  expect(fetchMonth).toHaveBeenLastCalledWith('sam', '2026-01-01', '2026-01-31');
  expect(isAmber(/January 5,/)).toBe(true);
});

test('the month that the user has turned to keeps its marks through a reload', async () => {
  // Answers by the first day of the requested range: February gets the given jobs, any other month
  // none.
  const answerWith = (jobsByDate: Parameters<typeof workload>[0]) =>
    fetchMonth.mockImplementation(async (_business, first) =>
      workload(first === '2026-02-01' ? jobsByDate : {}),
    );
  answerWith({ '2026-02-02': [pending], '2026-02-03': [pending] });
  const { rerender } = render(panel());
  await act(async () => fireEvent.click(button('Previous month')));
  // 3 February is dropped from the answer. Its highlight must go while that of 2 February stays,
  // which shows that the reload asked for the month on view and not for the selected day's March.
  answerWith({ '2026-02-02': [pending] });
  await act(async () => rerender(panel({ refreshKey: 1 })));
  expect([isAmber(/February 2,/), isAmber(/February 3,/)]).toEqual([true, false]);

  // Selecting a day in March while February is on view must load March, once.
  fetchMonth.mockClear();
  await act(async () => rerender(panel({ selectedDate: '2026-03-16' })));
  expect(fetchMonth.mock.calls).toEqual([['sam', '2026-03-01', '2026-03-31']]);
});

test("a Sunday's week begins six days before, shows the chosen member's work, and follows a reload", () => {
  const { rerender } = render(panel({ mode: 'week', crewFilter: 'jo', refreshKey: 1 }));
  const days = screen.getAllByRole('listitem').map((day) => day.textContent);
  expect([days.length, days[0], days[6]]).toEqual([7, '2026-03-09', '2026-03-15 own']);
  // No other test here shows the week, so the calls recorded on this shared mock are this test's
  // own.
  expect(week.recenter.mock.calls).toEqual([['2026-03-15', 6]]);
  expect(week.refresh).not.toHaveBeenCalled();
  rerender(panel({ mode: 'week', refreshKey: 2 }));
  expect(week.refresh).toHaveBeenCalledOnce();
});

test('an overview of all crews says so, and numbers no stop', async () => {
  const markers = [{ id: 'mow', label: 'Ann', lat: 1, lng: 1 }];
  await act(async () => render(panel({ mode: 'map', crewOverview: true, markers })));
  screen.getByText("Everyone's runs");
  expect(button('Ann').textContent).toBe('');
});
