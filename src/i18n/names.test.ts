import { expect, test } from 'vitest';
import { shortMemberName } from './names';

test.each([
  ['Sam Reed', 'Sam'],
  ['Mia’s Mowing', 'Mia'],
  ["mia's mowing", 'mia'],
  ['The Lawn Guys', 'The Lawn Guys'],
  ['Crew 1', 'Crew 1'],
  ['Office', 'Office'],
  [' ', ''],
])('"%s" is called "%s"', (name, called) => {
  expect(shortMemberName(name)).toBe(called);
});
