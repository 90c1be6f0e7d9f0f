import { afterEach, expect, test, vi } from 'vitest';
import { __registerToastHost, toast } from '@/core/dialogs';
import { toastBookedFor } from './ending';

afterEach(() => vi.useRealTimers());

test('"Booked for" doesn\'t take the place of what the booking itself has to say', () => {
  vi.useFakeTimers();
  const shown: string[] = [];
  __registerToastHost(({ message }) => shown.push(message));

  toast('Job saved offline');
  toastBookedFor('2026-03-02');
  expect(shown).toEqual(['Job saved offline']);

  vi.advanceTimersByTime(2500);
  toastBookedFor('2026-03-02');
  toastBookedFor('2026-03-03');
  expect(shown.slice(1)).toEqual([
    expect.stringMatching(/^Booked for Mon/),
    expect.stringMatching(/^Booked for Tue/),
  ]);
});
