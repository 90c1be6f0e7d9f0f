import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { aHomeJob } from '../../tests/support/homeJobs.ts';
import { type RunBuilderInput, useHomeRunBuilder } from './runBuilder';
import type { HomeJob } from '@/run/home/types';

const DAY = '2025-04-07';
const HOME = { lat: -27.47, lng: 153.02 };

/** Jobs of an hour each, all at one address. */
const jobsOf = (...jobs: [id: string, assignee: string | null, more?: Partial<HomeJob>][]) =>
  jobs.map(([id, assigned_to, more], place) =>
    aHomeJob({
      id,
      assigned_to,
      scheduled_date: DAY,
      sort_order: place + 1,
      duration_minutes: 60,
      ...HOME,
      ...more,
    }),
  );

function build(rawJobs: HomeJob[], more: Partial<RunBuilderInput> = {}) {
  const input: RunBuilderInput = {
    rawJobs,
    currentDateStr: DAY,
    operatorFilter: undefined,
    operatorMap: new Map(['sam', 'tom', 'ana'].map((id) => [id, id])),
    profileId: 'sam',
    startTime: '07:00',
    anchorTime: '11:00',
    homeCoords: HOME,
    effectiveTzid: 'Australia/Brisbane',
    isViewingToday: false,
    ...more,
  };
  const runs = renderHook(() => useHomeRunBuilder(input)).result.current;
  return { ...runs, hours: runs.allWithRunTimes.map((job) => `${job.id} ${Math.floor(job.start_min / 60)}`) };
}

const CREW_DAY = jobsOf(
  ['open', null],
  ['helped', 'ana', { helper_id: 'tom' }],
  ['toms', 'tom'],
  ['own', 'sam'],
  ['skipped', 'sam', { status: 'skipped' }],
  ['yesterdays', 'sam', { status: 'completed', scheduled_date: '2025-04-06' }],
);

test('the own run comes first, from its restart; a helped job is listed once and takes the helper’s time', () => {
  expect(build(CREW_DAY)).toMatchObject({
    hours: ['own 11', 'helped 7', 'toms 8', 'open 7'],
    runGroupCount: 4,
  });
});

test.each([
  ['tom', ['helped 7', 'toms 8']],
  ['sam', ['own 11']],
  [null, ['open 7']],
])('the stops of %s have the same times alone as among everybody’s', (operatorFilter, hours) => {
  expect(build(CREW_DAY, { operatorFilter }).hours).toEqual(hours);
});

test('who works alone restarts the unassigned jobs too, and a job without a place keeps its own', () => {
  const jobs = jobsOf(['first', null], ['second', null], ['third', null, { sort_order: 0 }]);
  expect(build(jobs, { operatorMap: new Map() })).toMatchObject({
    hours: ['first 11', 'second 12', 'third 13'],
    runGroupCount: 1,
  });
});
