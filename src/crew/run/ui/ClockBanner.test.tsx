import { act, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { setClock } from '../../../../tests/support/clock.ts';
import { press } from '../../../../tests/support/taps.ts';
import { setCachedCountry, setCachedTzid } from '@/core/identity';
import type { TimeEntry } from '@/core/offline/caches';
import { ClockBanner } from './ClockBanner';

const ignore = () => {};

test('a shift begins and ends by the clocks of the business, wherever the phone is', () => {
  setClock('2025-01-06T11:40[Australia/Brisbane]', 'Australia/Perth');
  setCachedTzid('Australia/Brisbane');
  setCachedCountry('AU');
  const entry = {
    id: 'shift',
    clock_in: '2025-01-06T09:40+10:00',
    clock_out: '2025-01-06T11:10+10:00',
    auto_clock_out: true,
    source: 'auto',
  } as const;
  render(<ClockBanner entry={entry} onClockIn={ignore} onClockOut={ignore} onViewHours={ignore} />);
  screen.getByText('Clocked in automatically · 9:40 am · Auto end 11:10 am · may extend');
});

test('whoever takes the phone out again sees at once how long they have worked', () => {
  setClock('2025-01-06T07:00[Australia/Brisbane]');
  const entry = { id: 'shift', clock_in: '2025-01-06T07:00+10:00', clock_out: null, source: 'crew' } as const;
  render(<ClockBanner entry={entry} onClockIn={ignore} onClockOut={ignore} onViewHours={ignore} />);
  screen.getByText('0m');
  setClock('2025-01-06T09:39[Australia/Brisbane]');
  act(() => void document.dispatchEvent(new Event('visibilitychange')));
  screen.getByText('2h 39m');
});

test('the second tap of a double tap on "Clock in" ends no shift, a later one does', async () => {
  const onClockOut = vi.fn();
  const banner = (entry: TimeEntry | null) => (
    <ClockBanner entry={entry} onClockIn={ignore} onClockOut={onClockOut} onViewHours={ignore} />
  );
  const { rerender } = render(banner(null));
  rerender(banner({ id: 'shift', clock_in: '2025-01-06T07:00+10:00', clock_out: null, source: 'crew' }));
  press(/Tap to clock out/);
  expect(onClockOut).not.toHaveBeenCalled();
  await waitFor(() => {
    press(/Tap to clock out/);
    expect(onClockOut).toHaveBeenCalledOnce();
  });
});
