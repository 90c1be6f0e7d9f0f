import { expect, test } from 'vitest';
import { aHomeJob } from '../../../../tests/support/homeJobs.ts';
import type { AcceptedBreak } from '@/timer/breaks';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import type { HomeJob } from '../types';
import { type SiteTimeInputs, siteTimeText } from './siteTimeText';

const at = (time: string, day = '06') => `2025-01-${day}T${time}+10:00`;
const timed = (start: string, end?: string) => ({
  started_at: at(start),
  completed_at: end ? at(end) : null,
});
const done = (start: string, end: string) => ({ ...timed(start, end), status: 'completed' }) as const;
const rest = (worker_id: string) => ({
  breaks: [{ worker_id, start_at: at('08:00'), end_at: at('09:15'), break_minutes: 15 } as AcceptedBreak],
});
const seen = (day: string) => ({
  visits: [{ worker_id: 'tom', arrived_at: at('08:00', day), departed_at: at('08:25', day) } as JobTimeVisit],
});
const leftover = { status: 'completed', started_at: at('16:00', '05'), completed_at: at('09:00') } as const;

test.each<[string, Partial<HomeJob>, Partial<SiteTimeInputs>, string | null]>([
  ['never started', {}, {}, null],
  ['running for as long as it may', timed('08:00'), {}, '2h 0m'],
  ['running for longer', timed('07:59'), {}, '2h 1m · Check finish time'],
  ['done within seconds', done('08:00', '08:00:20'), {}, '1m'],
  ['done before it began', done('08:00', '07:00'), {}, null],
  ["the owner's break at unassigned work", done('08:00', '09:15'), rest('owner'), 'On site 75m · Worked 60m'],
  ["somebody else's break", { ...done('08:00', '09:15'), assigned_to: 'tom' }, rest('owner'), '1h 15m'],
  ['its own timer before the visits', done('08:00', '08:45'), seen('06'), '45m'],
  ['a timer left over from the day before', leftover, seen('06'), 'Auto · 25m'],
  ['only visits of the day before', leftover, seen('05'), null],
])('%s', (_case, fields, times, text) => {
  const job = aHomeJob({ scheduled_date: '2025-01-06', duration_minutes: 30, ...fields });
  const now = Date.parse(at('10:00'));
  expect(siteTimeText(job, { businessId: 'owner', zone: 'Australia/Brisbane', now, ...times })).toBe(text);
});
