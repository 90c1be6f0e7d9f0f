/*
 * Renders the day calendar with a loader whose answers the test controls, then checks its dots,
 * what can be picked and how often marks are read. The first test files the resolver of a pending
 * read under the month's first day, so the answers can arrive in an order of its choosing. The
 * second makes the reads fail and expects picking to go on working. The fixed clock and the today
 * prop agree on 10 March 2026.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches, setCachedCountry } from '@/core/identity';
import { setClock } from '../../tests/support/clock';
import { press } from '../../tests/support/taps';
import { MileageDayCalendar } from './MileageDayCalendar';

beforeEach(() => {
  setClock('2026-03-10T08:00[Australia/Brisbane]');
  setCachedCountry('AU');
});
afterEach(() => {
  cleanup();
  clearAllAuthCaches();
});

type Props = ComponentProps<typeof MileageDayCalendar>;

const props = {
  visible: true,
  day: '2026-03-09',
  today: '2026-03-10',
  refreshKey: 1,
  showAttention: true,
  onClose: () => {},
} satisfies Partial<Props>;

/** The colour of the dot under a day */
const dotOf = (day: RegExp) =>
  getComputedStyle(screen.getByRole('button', { name: day }).lastElementChild!).backgroundColor;

const BLACK = 'rgba(0, 0, 0, 1.00)';
const RED = 'rgba(220, 38, 38, 1.00)';

test('marks the month that is shown last, whichever answer comes first, and asks for each once', async () => {
  const answers: Record<string, (marks: Awaited<ReturnType<Props['loadMarks']>>) => void> = {};
  const loadMarks = vi.fn(
    (start: string) => new Promise<never>((resolve) => (answers[start] = resolve as never)),
  );
  const view = (changed: Partial<Props> = {}) => (
    <MileageDayCalendar {...props} loadMarks={loadMarks} onPick={() => {}} {...changed} />
  );
  const { rerender } = render(view());
  expect(loadMarks).toHaveBeenCalledExactlyOnceWith('2026-03-01', '2026-03-31');
  press('Previous month');
  // February was asked for after March but is answered first. March's late answer has to be kept
  // without replacing the dots of February, the month on view.
  await act(async () => answers['2026-02-01']!({ '2026-02-12': 'trip', '2026-02-13': 'attention' }));
  await act(async () => answers['2026-03-01']!({ '2026-03-02': 'trip' }));
  expect(dotOf(/ 12 February/)).toBe(BLACK);
  expect(dotOf(/ 13 February/)).toBe(RED);

  press('Next month');
  // No wait is needed here: a month already read reaches the state without pausing, and the count
  // of reads stays at two.
  expect(dotOf(/ 2 March/)).toBe(BLACK);
  expect(loadMarks).toHaveBeenCalledTimes(2);

  // Trips have changed meanwhile.
  rerender(view({ refreshKey: 2, visible: false }));
  // The hidden render with the new key reads nothing. Showing the calendar again makes the third
  // read, as March's kept marks belong to key 1.
  rerender(view({ refreshKey: 2 }));
  expect(loadMarks).toHaveBeenCalledTimes(3);
});

test('days to come can’t be picked, and today is offered on other days alone', async () => {
  const onPick = vi.fn();
  const loadMarks = vi.fn().mockRejectedValue(new Error('offline'));
  const { rerender } = render(<MileageDayCalendar {...props} loadMarks={loadMarks} onPick={onPick} />);
  // Lets the rejected read settle, so the presses below meet a calendar without marks.
  await act(async () => {});
  press(/ 11 March/);
  press(/ 2 March/);
  press('Today');
  // 11 March lies after maxDate, so its press leaves no call.
  expect(onPick.mock.calls.flat()).toEqual(['2026-03-02', '2026-03-10']);
  rerender(<MileageDayCalendar {...props} day="2026-03-10" loadMarks={loadMarks} onPick={onPick} />);
  expect(screen.queryByRole('button', { name: 'Today' })).toBeNull();
});
