/*
 * Checks how work minutes and crew initials are written, including the edges at one hour and at a
 * single member.
 */
import { expect, test } from 'vitest';
import { aBook, aCandidate } from '../../../tests/support/frequencyBook.ts';
import { crewInitials, workTime } from './texts';

test.each([
  [59, '59 min'],
  [60, '1 h 00'],
  [125, '2 h 05'],
])('%i minutes of work read %s', (minutes, text) => {
  expect(workTime(minutes)).toBe(text);
});

test('initials show only where there is a crew, and an owner without a name is the Owner', () => {
  const members = [
    { user_id: 'owner', name: 'User' },
    { user_id: 'al', name: 'al van Dyke' },
  ];
  // Nobody is assigned, so the owner comes first; "al van Dyke" gives AV, from two words only.
  const series = aCandidate({ helper_id: 'al' });
  expect(crewInitials(aBook({ members }), series)).toBe('O + AV');
  expect(crewInitials(aBook({ members: members.slice(0, 1) }), series)).toBe('');
});
