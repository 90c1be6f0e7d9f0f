import { expect, test } from 'vitest';
import { setClock } from '../../tests/support/clock.ts';
import { setCachedTzid } from '@/core/identity';
import { runsOnAfterUndo, workEndedAt } from './workEnd';

const SATURDAY = '2025-04-05';
const SUNDAY = '2025-04-06';
const on = (day: string, time: string) => new Date(`${day}T${time}+10:00`).toISOString();
const now = on(SUNDAY, '09:10');

test.each([
  ['today’s job', { scheduled_date: SUNDAY, started_at: on(SUNDAY, '08:00') }, now],
  ['yesterday’s', { started_at: on(SATURDAY, '09:00') }, on(SATURDAY, '17:00')],
  ['yesterday’s, never begun', {}, on(SATURDAY, '17:00')],
  ['yesterday’s, begun this morning', { started_at: on(SUNDAY, '08:00') }, now],
  ['yesterday’s, begun in the evening, 12 hours ago', { started_at: on(SATURDAY, '21:10') }, now],
  [
    'yesterday’s, begun in the evening, longer ago',
    { started_at: on(SATURDAY, '18:00'), duration_minutes: 90 },
    on(SATURDAY, '19:30'),
  ],
  ['a stopped timer', { completed_at: on(SATURDAY, '11:00') }, on(SATURDAY, '11:00')],
  [
    'a timer stopped before the job moved to today',
    { scheduled_date: SUNDAY, completed_at: on(SATURDAY, '11:00') },
    now,
  ],
  [
    'a timer stopped today on tomorrow’s job',
    { scheduled_date: '2025-04-07', completed_at: on(SUNDAY, '08:30') },
    on(SUNDAY, '08:30'),
  ],
  ['an unreadable day', { scheduled_date: '2025-00-99' }, now],
])('when did it end: %s', (_case, work, end) => {
  // The phone's Saturday isn't over yet.
  setClock(`${SUNDAY}T09:10[Australia/Brisbane]`, 'America/Los_Angeles');
  setCachedTzid('Australia/Brisbane');
  expect(workEndedAt({ scheduled_date: SATURDAY, ...work })).toBe(end);
});

test.each(['2026-03-07', '2026-03-08'])(
  'the working day ends at 17:00 also around a change of the clocks: %s',
  (day) => {
    setClock('2026-03-10T09:00[America/Chicago]');
    setCachedTzid('America/Chicago');
    const offset = day === '2026-03-07' ? '-06:00' : '-05:00';
    expect(workEndedAt({ scheduled_date: day })).toBe(new Date(`${day}T17:00${offset}`).toISOString());
  },
);

const tom = (started: string, completed: string | null = null) => ({
  assigned_to: 'tom',
  started_at: on(SUNDAY, started),
  completed_at: completed && on(SUNDAY, completed),
});

test.each([
  ['soon after it', tom('08:00', '09:00'), [], true],
  ['too late to be a slip', tom('08:00', '08:50'), [], false],
  ['on a job that was never begun', { ...tom('08:00', '09:00'), started_at: null }, [], false],
  ['after they had begun the next one', tom('08:00', '09:00'), [tom('09:00')], false],
  ['while a colleague has', tom('08:00', '09:00'), [{ ...tom('09:00'), assigned_to: 'ana' }], true],
])('“Done” is taken back %s', (_case, job, others, runsOn) => {
  expect(runsOnAfterUndo(job, [job, ...others], Date.parse(now))).toBe(runsOn);
});
