/*
 * Checks the selection rules on one small book of five series: what chips count and tick, which
 * cards a search or a person leaves, and which reasons are given for series left out. The
 * functions are called directly, without rendering the sheet.
 */
import { expect, test } from 'vitest';
import { aBook, aCandidate } from '../../../../tests/support/frequencyBook.ts';
import { notChangingOf } from './planNotes';
import { cardsShown, chipListOf, headIds, LAST_CHANGE_CHIP, withChipToggled } from './selection';
import { createFlowStore } from './store';

/**
 * Only Ada names a frequency. The expectations below need the helper's default to be Weekly for
 * the other four.
 */
const candidates = [
  aCandidate({ head_job_id: 'Ada', frequency: 'Fortnightly', address: '1 Bay St, Enmore' }),
  aCandidate({ head_job_id: 'Ben', in_last_change: true, assigned_to: 'al' }),
  aCandidate({ head_job_id: 'Cal', helper_id: 'al' }),
  aCandidate({ head_job_id: 'Dee', blocked: 'season_plan' }),
  aCandidate({ head_job_id: 'Eve', nth_items: true, nth_labels: ['Edges', 'Weeds'] }),
];
const book = aBook({ candidates });

test('chips count what they tick: the last change first, then the shortest interval', () => {
  // Ben counts under both the last change and Weekly. Dee is blocked and Eve has items on some
  // visits only, so Weekly is 2 and not 4.
  expect(chipListOf(candidates)).toEqual([
    { key: LAST_CHANGE_CHIP, count: 1 },
    { key: 'Weekly', count: 2 },
    { key: 'Fortnightly', count: 1 },
  ]);
});

test('a chip that goes off unticks its series, but not those of another chip', () => {
  const before = { chips: new Set([LAST_CHANGE_CHIP]), selected: new Set(['Ada', 'Ben']) };
  const on = withChipToggled(candidates, before, 'Weekly');
  expect([...on.selected]).toEqual(['Ada', 'Ben', 'Cal']);
  // Eve was ticked by hand, yet goes with Weekly because no remaining chip matches her. Ben stays
  // through the last-change chip, and Ada because Weekly never matched her.
  const off = withChipToggled(candidates, { ...on, selected: on.selected.add('Eve') }, 'Weekly');
  expect(off).toEqual(before);
});

test.each([
  ['the search reads the address', ' ENMORE ', null, 'Ada'],
  ['a member has what they lead or help on', '', 'al', 'Ben Cal'],
  ['unassigned series are the owner’s', '', 'owner', 'Ada Cal Dee Eve'],
])('%s', (_case, search, crew, shown) => {
  // Cal has no assigned worker but a helper, so he appears for both the owner and "al".
  expect(headIds(cardsShown(book, new Set(), search, crew)).join(' ')).toBe(shown);
});

test('the series that a chip leaves out are named with the reason', () => {
  const values = { ...createFlowStore().get(), book, chips: new Set(['Weekly']) };
  expect(notChangingOf(values, null)).toEqual([
    { name: 'Dee', reason: 'On a season plan' },
    { name: 'Eve', reason: 'Items on some visits only: Edges, Weeds' },
  ]);
});
