import { expect, test } from 'vitest';
import { compareRunOrder } from './runOrder';

test('a run goes by place, then by age, then by id', () => {
  const run = [
    { id: 'a' },
    { id: 'b', sort_order: 0, created_at: '2025-01-01T08:00:00Z' },
    { id: 'c', sort_order: 2, created_at: '2025-01-03T08:00:00Z' },
    { id: 'd', sort_order: 2, created_at: '2025-01-03T08:00:00Z' },
    { id: 'e', sort_order: 10, created_at: '2025-01-01T08:00:00Z' },
  ];
  expect(run.toReversed().sort(compareRunOrder)).toEqual(run);
});
