import { expect, test } from 'vitest';
import { dropIndexOf, orderAfterDrop } from './dropOrder';

const jobs = (ids: string) => ids.split('').map((id) => ({ id }));

// X is the moved job, and S is skipped. `stored` has neither, but may have other members' jobs.
test.each([
  ['down its own day', 'XBC', 2, 'BC', 'BXC'],
  ['to the slot right after itself', 'XBC', 1, 'BC', 'XBC'],
  ['to the slot right before itself', 'AXC', 1, 'AC', 'AXC'],
  ['up its own day', 'ABX', 1, 'AB', 'AXB'],
  ['behind a skipped visit', 'SAB', 2, 'AB', 'AXB'],
  ['ahead of a skipped visit', 'ASB', 1, 'AB', 'AXB'],
  ["among one member's jobs", 'AB', 1, '1A2B3', '1A2XB3'],
  ["after one member's last", 'AB', 2, '1A2B3', '1A2B3X'],
  ['ahead of a job that has gone meanwhile', 'AGB', 1, 'AB', 'AXB'],
  ['to an empty day', '', 0, '', 'X'],
])('a drop %s', (_case, column, slot, stored, expected) => {
  const index = dropIndexOf(slot, jobs(column), 'X');
  expect(orderAfterDrop(jobs(stored), jobs(column.replace('X', '')), 'X', index).join('')).toBe(expected);
});
