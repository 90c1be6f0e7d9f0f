import { expect, test } from 'vitest';
import { aHomeJob } from '../../tests/support/homeJobs';
import type { HomeJob } from '@/run/home/types';
import { crewRows, type Team } from './crewRows';

const names = new Map(Object.entries({ sam: 'Sam', ana: 'Ana', tom: 'Tom' }));
const team: Team = {
  directory: new Map([['tom', { role: 'operator', color: null }]]),
  rates: new Map([['tom', 30]]),
  shiftHours: new Map(),
  formerStays: [],
  clockedOn: new Set(),
};
const rowsOf = (jobs: Partial<HomeJob>[], more?: Partial<Team>) =>
  crewRows(jobs.map(aHomeJob), '2025-01-06', names, { ...team, ...more });

test.each<[string, Partial<HomeJob>[], string[]]>([
  ['idle crew are shown while work is left', [{}], ['Tom', 'Unassigned']],
  [
    'and not once it is done',
    [{ assigned_to: 'sam', helper_id: 'ana', status: 'completed' }],
    ['Sam', 'Ana'],
  ],
  ['washed out, or of another day', [{ status: 'washed_out' }, { scheduled_date: '2025-01-05' }], []],
])('%s', (_case, jobs, people) => {
  expect(rowsOf(jobs).map(({ name }) => name)).toEqual(people);
});

test("helping counts as progress, but is neither earned nor the helper's to hand over", () => {
  const helped = { assigned_to: 'sam', helper_id: 'tom' };
  const [, tom] = rowsOf([
    { assigned_to: 'tom', status: 'completed', price: 70 },
    { assigned_to: 'tom', status: 'completed', payment_status: 'prepaid' },
    { assigned_to: 'tom', status: 'skipped' },
    { assigned_to: 'tom', id: 'left' },
    { assigned_to: 'tom', status: 'pending_sync' },
    { ...helped, status: 'completed' },
    helped,
  ]);
  expect(tom).toMatchObject({
    done: 3,
    pendingDisplay: 3,
    skipped: 1,
    total: 6,
    earned: 70,
    pendingIds: ['left'],
    shiftHours: null,
    margin: null,
  });
});

test('who began a job that somebody else got since is shown with those hours', () => {
  const stay = {
    assigned_to: 'tom',
    started_at: '2025-01-06T08:00:00Z',
    completed_at: '2025-01-06T10:00:00Z',
  };
  const rows = rowsOf([{ assigned_to: 'sam', status: 'completed' }], { formerStays: [stay] });
  expect(rows).toMatchObject([
    { name: 'Sam', shiftHours: null },
    { name: 'Tom', total: 0, shiftHours: 2, margin: -60 },
  ]);
});

test('the hours come from the clock, else from the first start to the last finish', () => {
  const jobs = [
    ['06T12', '06T14'],
    ['06T09', '06T10'],
    ['05T09', '06T11'], // begun the day before, and its timer forgotten
  ].map(([from, to]): Partial<HomeJob> => ({
    assigned_to: 'tom',
    status: 'completed',
    started_at: `2025-01-${from}:00:00Z`,
    completed_at: `2025-01-${to}:00:00Z`,
  }));
  expect(rowsOf(jobs)).toMatchObject([{ shiftHours: 5, derived: true, margin: 30 }]);
  expect(rowsOf(jobs, { shiftHours: new Map([['tom', 0]]) })).toMatchObject([
    { shiftHours: 0, derived: false, margin: 180 },
  ]);
});
