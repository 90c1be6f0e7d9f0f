import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import {
  CREW_COLORS,
  CrewAvatarStack,
  ensureLegibleColor,
  findNearbyColorOwner,
  normalizeHex,
  pickNextCrewColor,
} from './crewColors';

afterEach(cleanup);

test.each([
  [' #1D9E75 ', '#1d9e75'],
  ['#abc', null],
  ['1d9e75', null],
  ['#1d9e7580', null],
  [null, null],
])('the stored colour %s is read as %s', (stored, color) => {
  expect(normalizeHex(stored)).toBe(color);
});

test.each<[string, (string | null)[], string]>([
  ['nobody has one', [], '#378add'],
  ['the first two are taken', ['#378add', '#1D9E75', null], '#d85a30'],
  ['all are taken', [...CREW_COLORS, '#378add', '#123456'], '#1d9e75'],
])('a new member when %s', (_case, used, color) => {
  expect(pickNextCrewColor(used)).toBe(color);
});

test('colours become dark enough for a white figure', () => {
  expect(['#FFFFFF', 'red', ...CREW_COLORS].map(ensureLegibleColor)).toEqual([
    '#9d9d9d',
    '#5f5e5a',
    ...CREW_COLORS,
  ]);
});

test.each([
  ['just far enough', [{ name: 'Ada', color: '#300000' }], null],
  [
    'the nearest of two',
    [
      { name: 'Ada', color: '#200000' },
      { name: 'Cora May Hedge', color: '#001000' },
    ],
    'Cora',
  ],
  ['nameless', [{ color: '#000001' }], 'another member'],
  ['without a colour', [{ name: 'Ada', color: null }], null],
])('whose colour is close to black: %s', (_case, members, owner) => {
  expect(findNearbyColorOwner('#000000', members)).toBe(owner);
});

test('a crew too large to show is counted', () => {
  const crew = ['Ada', 'Ben', 'Cy', 'Di', 'Ed', 'Flo'].map((name) => ({ name, color: 'blue' }));
  const { rerender } = render(<CrewAvatarStack people={crew} />);
  expect(screen.getByRole('img').children).toHaveLength(5);
  expect(screen.getByText('+2')).toBeDefined();
  rerender(<CrewAvatarStack people={crew.slice(2)} />);
  expect(screen.getByRole('img').children).toHaveLength(4);
});
