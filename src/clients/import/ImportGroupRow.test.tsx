import { render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { aGroup, matching } from '../../../tests/support/importGroups.ts';
import { press } from '../../../tests/support/taps.ts';
import { defaultAction, type ImportChoice } from './decisions';
import { ImportGroupRow } from './ImportGroupRow';
import type { ImportGroup } from '../../../supabase/functions/import-clients/wire';

function OpenRow({ group, blocked = false }: { group: ImportGroup; blocked?: boolean }) {
  const [choice, setChoice] = useState<ImportChoice>();
  return (
    <ImportGroupRow
      group={group}
      action={choice?.action ?? defaultAction(group, blocked)}
      choice={choice}
      onChange={setChoice}
      updateBlocked={blocked}
      disabled={false}
      expanded
      onToggleExpanded={() => {}}
    />
  );
}

const textsOf = (elements: HTMLElement[]) => elements.map(({ textContent }) => textContent);
const chosen = () => textsOf(screen.queryAllByRole('button', { pressed: true }));
const additions = () => textsOf(screen.queryAllByText(/^\+ /));
const planned = { preferred_day_of_week: 0, service_frequency_days: 7 };

test.each([
  ['a match that has its plan', matching('vic', planned), false, ['Add', 'Skip'], ['Update']],
  ['a match that is gone', matching('vic'), true, ['Add', 'Skip'], []],
  ['a maybe', { ...matching('vic'), kind: 'maybe' }, false, ['Update', 'Add', 'Skip'], []],
  ['an unsure merge', { check_merge: true }, false, ['Add as one', 'Add each separately', 'Skip'], []],
] as const)('the choices for %s', (_case, fields, blocked, open, taken) => {
  render(<OpenRow group={aGroup('Vic', { weekday: 2, ...fields })} blocked={blocked} />);
  expect(textsOf(screen.getAllByRole('button', { pressed: false }))).toEqual(open);
  expect(chosen()).toEqual(taken);
});

test('an update tells what it adds, and follows the pickers', () => {
  const changes = { add_phones: ['0412 555 9'], email: 'vic@ward.example', note_line: 'Dog' };
  render(<OpenRow group={aGroup('Vic', { ...matching('vic'), changes, weekday: 0, frequency_days: 30 })} />);
  expect(additions()).toEqual([
    '+ Adds phone 0412 555 9',
    '+ Adds email vic@ward.example',
    '+ Sets visit day: Sun',
    '+ Sets how often: 30 d',
    '+ Adds note: Dog',
  ]);
  expect(chosen()).toEqual(['Update', 'Sun']);

  press('Sun');
  press('Quarterly');
  expect(additions().slice(2)).toEqual(['+ Sets how often: Quarterly', '+ Adds note: Dog']);
  expect(chosen()).toEqual(['Update', 'Quarterly']);
});

test('an update doesn’t promise a day to a client who has one', () => {
  render(<OpenRow group={aGroup('Vic', { ...matching('vic', planned), weekday: 2, frequency_days: 14 })} />);
  screen.getByText('Nothing new to add');
});

test('an address that isn’t on the map is not called missing', () => {
  const fields = { formatted_address: null, no_address: true };
  const { rerender } = render(<OpenRow group={aGroup('Vic', { ...fields, address_text: '7 Oka Rd' })} />);
  screen.getByText(/^Address not found:/);
  rerender(<OpenRow group={aGroup('Vic', { ...fields, address_text: null })} />);
  screen.getByText(/^No address:/);
});

test('a split lists each record with its own day until one is chosen for all, and can be taken back', () => {
  const members = [
    { id: '1', name: 'Ray Moss', address: '9 Oak Rd', weekday: 1, frequency_days: 14 },
    { id: '2', name: 'R Moss', address: null, weekday: null, frequency_days: null },
  ];
  render(<OpenRow group={aGroup('Ray', { record_ids: ['1', '2'], members })} />);
  press('Not the same person? Add each separately');
  expect(additions()).toEqual(['+ Ray Moss · 9 Oak Rd · Mon · Fortnightly', '+ R Moss']);
  press('Fri');
  expect(additions()).toEqual(['+ Ray Moss · 9 Oak Rd · Fri · Fortnightly', '+ R Moss · Fri']);
  press('Adding each separately');
  expect(additions()).toEqual([]);
  expect(chosen()).toEqual(['Add', 'Fri']);
});
