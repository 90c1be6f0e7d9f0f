import * as fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { aPlanRow as job } from '../../../tests/support/planRows.ts';
import { home } from '../../../tests/support/runs.ts';
import { haversineKm } from '../route';
import { orderSharedRoutes } from './sharedRoutes';
import type { SharedRouteRow } from './types';

const everyone = (rows: SharedRouteRow[]) => rows.map(({ id }) => id);
const feasible = () => true;

const line = [job('a', 12), job('b', 4), job('c', 8)];

test.each<[string, SharedRouteRow[], object, string]>([
  ['from the far end', line, {}, 'a c b'],
  ['from the near end', line, { direction: 'nearest' }, 'b c a'],
  ['others keep their places', line, { movableIds: ['b', 'c'] }, 'a c b'],
  ['alone none can move', line, { movableIds: ['b'] }, 'a b c'],
  ['without a place a job stays', [job('a', 4), job('x', null), job('b', 8)], {}, 'b x a'],
  [
    'what is skipped lies on no route',
    [job('a', 4), job('x', 40, { status: 'skipped' }), job('b', 8)],
    { movableIds: ['a', 'b'] },
    'b x a',
  ],
  ['a job with priority stays before the others', [job('P', 4), ...line], { priorityIds: ['P'] }, 'P c a b'],
  ['what isn’t feasible is left', line, { feasible: (ids: string[]) => ids[0] !== 'a' }, 'c a b'],
  [
    'a candidate counts even when time is short',
    line,
    { candidates: [['x'], ['b', 'c', 'a']], maxEvaluations: 2 },
    'b c a',
  ],
])('%s', (_case, rows, options, expected) => {
  const { ids } = orderSharedRoutes(rows, { home, movableIds: everyone(rows), feasible, ...options });
  expect(ids.join(' ')).toBe(expected);
});

test.each([{ deadlineMs: 1 }, { maxEvaluations: 0 }])('with %j nothing is tried', (limits) => {
  const ask = vi.fn(feasible);
  const result = orderSharedRoutes(line, { home, movableIds: everyone(line), feasible: ask, ...limits });
  expect(result).toMatchObject({ ids: ['a', 'b', 'c'], evaluations: 0, exhausted: true });
  expect(ask).not.toHaveBeenCalled();
});

const km = fc.integer({ min: -20, max: 20 });
const person = fc.constantFrom('kim', 'lee', null);
const aDay = fc
  .array(
    fc.record({ north: km, east: km, assigned_to: person, helper_id: person, isMovable: fc.boolean() }),
    { maxLength: 8 },
  )
  .map((rows) =>
    rows.map(({ north, east, isMovable, ...people }, index) => ({
      isMovable,
      ...job(`${index}`, north, people),
      lng: home.lng + east / 100,
    })),
  );

function tripsOf(rows: SharedRouteRow[]): number[] {
  return ['', 'kim', 'lee'].map((name) => {
    const own = rows.filter((row) => (row.assigned_to ?? '') === name || row.helper_id === name);
    const points = [home, ...(own as { lat: number; lng: number }[]), home];
    return points.slice(1).reduce((sum, point, index) => sum + haversineKm(points[index]!, point), 0);
  });
}

test('nobody drives more for the others', async () => {
  const property = fc.property(aDay, (rows) => {
    const movable = rows.filter(({ isMovable }) => isMovable);
    const { ids } = orderSharedRoutes(rows, { home, movableIds: everyone(movable), feasible });
    const order = ids.map((id) => rows.find((row) => row.id === id)!);
    expect(new Set(order).size).toBe(rows.length);
    order.forEach((row, place) =>
      expect(row === rows[place] || (row.isMovable && rows[place]!.isMovable)).toBe(true),
    );
    const before = tripsOf(rows);
    tripsOf(order).forEach((length, index) => expect(length).toBeLessThan(before[index]! + 1e-6));
  });
  await fc.assert(property, { seed: 20250106 });
});
