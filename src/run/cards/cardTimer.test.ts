import { expect, test } from 'vitest';
import type { AcceptedBreak } from '@/timer/breaks';
import { aRunJob } from '../../../tests/support/runJobs.ts';
import { aVisit } from '../../../tests/support/timeVisits.ts';
import type { RunJob } from './jobCard/types';
import { cardTimerOf } from './cardTimer';

type Inputs = Partial<Parameters<typeof cardTimerOf>[1]>;

const at = (time: string) => `2025-01-06T${time}Z`;
const timerOf = (fields: Partial<RunJob>, inputs?: Inputs) =>
  cardTimerOf(aRunJob(fields), {
    zone: 'UTC',
    crew: false,
    viewerId: 'sam',
    nowTick: Date.parse(at('11:00')),
    ...inputs,
  });

const onSite = aVisit({ arrived_at: at('10:40') });
const left = aVisit({ arrived_at: at('09:00'), departed_at: at('09:50') });
const stopped = { started_at: at('09:00'), completed_at: at('09:42') };

test.each<[string, Partial<RunJob>, Inputs['automaticVisits'], string | undefined, string]>([
  ['running', { started_at: at('10:25') }, [onSite], '35m', 'running'],
  ['running too long', { started_at: at('08:59') }, [], '2h 1m · Check finish time', 'running'],
  ['stopped', stopped, [left], '42m', 'stopped'],
  ['stopped, and back on site', stopped, [onSite], '42m', 'automatic'],
  ['left running since yesterday', { started_at: '2025-01-05T22:00Z' }, [], undefined, 'start'],
  ['seen on site', {}, [onSite], 'Auto · on site 20m', 'automatic'],
  ['seen leaving', {}, [left], 'Auto · 50m', 'start'],
  ['seen leaving, corrected', {}, [{ ...left, correction_revision: 1 }], 'Adjusted · 50m', 'start'],
  [
    'seen leaving, with a break',
    {},
    [{ ...left, accepted_break_minutes: 5 }],
    'On site 50m · Worked 45m',
    'start',
  ],
  ['seen, in doubt', {}, [{ ...left, inferred_exit: true }], 'Auto · check time', 'start'],
  [
    'seen on site, though the phone told it late',
    {},
    [{ ...onSite, inferred_arrival: true }],
    'Auto · check time',
    'automatic',
  ],
  ['seen before the job was moved', {}, [aVisit({ arrived_at: '2025-01-05T23:30Z' })], undefined, 'start'],
])('%s', (_case, fields, automaticVisits, pill, panel) => {
  const timer = timerOf(fields, { automaticVisits });
  expect([timer.pill?.text, timer.panel.kind, timer.spentText]).toEqual([pill, panel, null]);
});

test("the owner sees the assignee's time, and crew their own", () => {
  const automaticVisits = [onSite, { ...left, worker_id: 'tom' }];
  const pillFor = (crew: boolean) => timerOf({ assigned_to: 'tom' }, { crew, automaticVisits }).pill?.text;
  expect([pillFor(false), pillFor(true)]).toEqual(['Auto · 50m', 'Auto · on site 20m']);
});

const samsBreak: AcceptedBreak = {
  target_kind: 'job_timer',
  target_id: 'job',
  job_id: 'job',
  business_id: 'sam',
  request_id: 'request',
  worker_id: 'sam',
  start_at: at('09:00'),
  end_at: at('10:30'),
  break_minutes: 15,
  revision: 0,
};

test.each<[Partial<RunJob>, string]>([
  [{}, 'On site 90m · Worked 75m'],
  [{ assigned_to: 'tom' }, 'took 1h 30m'],
  [{ completed_at: at('10:31') }, 'took 1h 31m'],
  [{ status: 'skipped' }, 'left after 1h 30m'],
])("a closed job with Sam's break and %o: %s", (fields, spentText) => {
  const done = { status: 'completed', started_at: at('09:00'), completed_at: at('10:30') } as const;
  expect(timerOf({ ...done, ...fields }, { acceptedTimerBreaks: [samsBreak] })).toMatchObject({
    spentText,
    pill: null,
  });
});

test.each<[string, string, string]>([
  ['by leaving, goes on', '09:50', 'took 1h 15m'],
  ['by hand, only chats', '09:45', 'took 45m'],
])('who comes back to a job that they had completed %s', (_how, end, spentText) => {
  const done = { status: 'completed', started_at: at('09:00'), completed_at: at(end) } as const;
  const back = aVisit({ arrived_at: at('10:10'), departed_at: at('10:35') });
  const colleague = { ...back, worker_id: 'tom' };
  expect(timerOf(done, { automaticVisits: [left, back, colleague] }).spentText).toBe(spentText);
});
