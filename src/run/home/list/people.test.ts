import { expect, test } from 'vitest';
import { aHomeJob } from '../../../../tests/support/homeJobs.ts';
import { chipCounts, crewProgress } from './people';

const names = new Map([
  ['sam', 'Sam Reed'],
  ['tom', 'Tom Low'],
  ['ana', 'Ana Desk'],
]);
const jobs = [
  aHomeJob({ assigned_to: 'sam', helper_id: 'tom', status: 'completed', price: 80 }),
  aHomeJob({ assigned_to: 'sam', status: 'completed', payment_status: 'prepaid' }),
  aHomeJob({ assigned_to: 'sam', status: 'completed', quote_visit_id: 'quote' }),
  aHomeJob({ assigned_to: 'tom' }),
  aHomeJob({ assigned_to: 'ana', status: 'skipped' }),
  aHomeJob({ assigned_to: 'has left', status: 'completed' }),
  aHomeJob(),
];

test('a helped job counts in both chips, and a member with only a skipped job has none unless they are chosen', () => {
  expect(chipCounts(jobs, names, undefined)).toMatchObject({
    all: 6,
    members: [
      { id: 'sam', count: 3 },
      { id: 'tom', count: 2 },
    ],
    unassigned: 1,
  });
  expect(chipCounts(jobs, names, 'ana').members).toContainEqual({ id: 'ana', name: 'Ana Desk', count: 0 });
});

test('the team’s progress goes by assignee; prepaid work and site visits earn nothing', () => {
  expect(crewProgress(jobs, names)).toMatchObject({
    done: 3,
    total: 5,
    earned: 80,
    byOperator: [
      { id: 'sam', done: 3, total: 3 },
      { id: 'tom', done: 0, total: 1 },
      { id: 'ana', done: 0, total: 1 },
    ],
  });
});
