import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CalendarMonthGrid } from './CalendarMonthGrid';

test('a day tells its work, and the days of the neighbouring months can be chosen too', () => {
  const onSelect = vi.fn();
  const marks = {
    '2026-10-13': { count: 1, color: 'green', summary: 'Plenty of room' },
    '2026-10-14': { count: 0, color: 'green', summary: '' },
  };
  render(
    <CalendarMonthGrid
      month="2026-10-20"
      selectedDate="2026-11-01"
      today="2026-10-13"
      locale="en-US"
      marks={marks}
      onSelect={onSelect}
    />,
  );
  const day = (name: string) => screen.getByRole('button', { name });
  expect(day('Tuesday, October 13, 2026, Today, 1 job, Plenty of room').textContent).toBe('131');
  expect(day('Wednesday, October 14, 2026, 0 jobs').textContent).toBe('14');
  expect(screen.getByRole('button', { pressed: true })).toBe(day('Sunday, November 1, 2026'));
  fireEvent.click(day('Monday, September 28, 2026'));
  expect(onSelect.mock.calls).toEqual([['2026-09-28']]);
});
