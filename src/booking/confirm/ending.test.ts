import { afterEach, expect, test, vi } from 'vitest';
import { __registerToastHost, toast } from '@/core/dialogs';
import { formatJobFromDB } from '@/jobs/job';
import { aJob } from '../../../tests/support/records';
import { aWizard } from '../../../tests/support/wizard';
import { reportBooking, toastBookedFor } from './ending';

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

test.each([
  ['another day', 'pending', '2026-03-04', 1],
  ['another time of its day', 'pending', '2026-03-02', 0],
  ['another day once it is done', 'completed', '2026-03-04', 0],
] as const)('whether a client may be told of a visit that has %s', (_case, status, day, times) => {
  const job = formatJobFromDB(aJob({ status, scheduled_date: '2026-03-02' }));
  const onVisitMoved = vi.fn();
  reportBooking(aWizard({}, { jobToReschedule: job, onVisitMoved }), job.id, day, 'saved');
  expect(onVisitMoved.mock.calls).toEqual(Array(times).fill([{ id: job.id, previousDate: '2026-03-02' }]));
});
