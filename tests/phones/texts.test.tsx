import { expect, test } from '@jest/globals';
import { render, screen } from '@testing-library/react-native';
import { StyleSheet } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { LineView } from '@/hours/requests/myHours/LineView';
import type { MyHours } from '@/hours/requests/myHours/useMyHours';
import type { HoursLine } from '@/hours/requests/types';

// What a browser does with texts, and phones don't.

const styleOf = (part: { props: Record<string, unknown> } | null) =>
  StyleSheet.flatten(part?.props.style as object | undefined) as Record<string, unknown> | undefined;

test('a long label beside an icon takes more lines', async () => {
  await render(
    <>
      <LinkButton icon="add" label="Open phone settings and allow location all the time" onPress={() => {}} />
      <Button icon="add" label="Send all of the invoices that are still to be sent" onPress={() => {}} />
    </>,
  );
  for (const label of screen.getAllByText(/ all /)) expect(styleOf(label)).toMatchObject({ flexShrink: 1 });
});

test('a word over a button lets touches through, which Android’s texts never do', async () => {
  const line = { key: 'shift', targetKind: 'shift', title: 'Shift', recorded: {} } as HoursLine;
  const hours = { drafts: [], zone: 'UTC' } as Partial<MyHours> as MyHours;
  await render(<LineView line={line} hours={hours} />);
  const word = screen.getByText('Edit', { includeHiddenElements: true });
  expect(styleOf(word.parent)).toMatchObject({ pointerEvents: 'none' });
});
