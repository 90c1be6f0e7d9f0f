/*
 * Checks whom a new helper joins, for each kind of run filter and with or without a job of the
 * signed-in member.
 */
import { expect, test } from 'vitest';
import { setCachedUserId } from '@/core/identity';
import type { PersonFilter } from '@/scheduling/runLead';
import { helpedMember } from './assigning';

// `null` and `undefined` differ here: `null` filters to the unassigned jobs, `undefined` is no
// filter.
test.each<[string, PersonFilter, string[], string | null]>([
  ['the member whose run is shown', 'tom', ['me', 'tom'], 'tom'],
  ['the owner, who does what nobody has', null, ['me'], null],
  ['who asks, while all runs are shown', undefined, ['tom', 'me'], 'me'],
  ['the owner, when somebody without a run asks', undefined, ['tom'], null],
])('a helper joins %s', (_who, filter, leads, member) => {
  setCachedUserId('me');
  const jobs = leads.map((assigned_to) => ({ assigned_to }));
  expect(helpedMember(filter, jobs)).toBe(member);
});
