import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { isOff, press } from '../../../tests/support/taps.ts';
import { Accordion } from './Accordion';
import { SettingRow } from '@/app/ui/SettingRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

afterEach(cleanup);

/** Icons and other drawings */
const drawings = () => document.querySelectorAll('[aria-hidden=true]').length;

test('a group without any row to show leaves no trace', () => {
  const { container, rerender } = render(
    <SettingsGroup title="Money">
      {false}
      {null}
    </SettingsGroup>,
  );
  expect(container.textContent).toBe('');
  expect(container.children).toHaveLength(0);
  rerender(
    <SettingsGroup title="Money">
      {false}
      <SettingRow title="Fees" value="" />
    </SettingsGroup>,
  );
  expect(container.textContent).toBe('MoneyFees');
});

test('a row shows that a tap leads on only if it does, and takes none while it is busy', () => {
  const onPress = vi.fn();
  const { rerender } = render(<SettingRow title="Fees" />);
  expect(drawings()).toBe(0);
  expect(isOff('Fees')).toBe(true);
  rerender(<SettingRow title="Fees" value="Passed on" onPress={onPress} />);
  expect(drawings()).toBe(1);
  press('Fees. Passed on');
  rerender(<SettingRow title="Fees" busy right="2 %" onPress={onPress} />);
  expect(screen.queryByText('2 %')).toBeNull();
  press('Fees');
  expect(onPress).toHaveBeenCalledOnce();
});

test.each([
  [true, 'half a thought'],
  [false, ''],
])('a card that folds, and keeps its content: %s', (keepMounted, text) => {
  const card = (isOpen: boolean) => (
    <Accordion title="Notes" icon="pencil" isOpen={isOpen} onPress={vi.fn()} keepMounted={keepMounted}>
      <input />
    </Accordion>
  );
  const { rerender } = render(card(true));
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'half a thought' } });
  rerender(card(false));
  expect(screen.queryByRole('textbox')).toBeNull();
  rerender(card(true));
  expect(screen.getByRole('textbox')).toHaveProperty('value', text);
});
