import { expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { setClock } from '../../tests/support/clock.ts';
import { people } from '../../tests/support/people.ts';
import { aJob } from '../../tests/support/records.ts';
import { isOnShift } from './clockEntry';

const backend = freshBackend();

const at = (time: string) => `2025-01-06T${time}:00Z`;

test.each([
  ['clocked in 12 hours ago', { clock_in: at('12:30') }, true],
  ['forgot to clock out', { clock_in: at('12:29') }, false],
  ['clocked out', { clock_in: at('20:00'), clock_out: at('23:50') }, false],
  ['is on the way to the next job', { clock_out: at('20:30'), auto_clock_out: true }, true],
  ['was last seen at a job in the evening', { clock_out: at('20:29'), auto_clock_out: true }, false],
])('just after midnight, who %s: still on yesterday’s shift, %o, %s', async (_who, times, isOn) => {
  setClock('2025-01-07T00:30[UTC]');
  const shift = { clock_in: at('07:00'), auto_clock_out: false, ...times };
  expect(isOnShift(shift)).toBe(isOn);

  // The server says on which shift an arrival at a job counts.
  const [member, day] = [people.crew.id, '2025-01-06'];
  await backend.regions.AU.db.query('truncate jobs, time_entries cascade');
  const job = aJob({ assigned_to: member, scheduled_date: day });
  await backend.insert('jobs', [job]);
  await backend.insert('time_entries', [
    { business_id: people.owner.id, user_id: member, scheduled_date: day, ...shift },
  ]);
  const arrival = { p_job_ids: [job.id], p_arrived_ats: ['2025-01-07T00:30Z'], p_days: ['2025-01-07'] };
  const app = await backend.clientFor('crew');
  const { data } = await app.rpc('shift_days_of_arrivals', arrival).throwOnError();
  expect(data).toEqual([isOn ? day : null]);
});
