import { cleanup, render, screen } from '@testing-library/react';
import { type ComponentProps, useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches, setCachedCountry } from '@/core/identity';
import { setLookupLanguage } from '@/i18n/messages';
import { setClock } from '../../../tests/support/clock.ts';
import { press } from '../../../tests/support/taps.ts';
import { MonthCalendar } from './MonthCalendar';

function Host({ selected: first = null, onSelect, ...props }: ComponentProps<typeof MonthCalendar>) {
  const [selected, setSelected] = useState(first);
  const select = (day: string) => {
    setSelected(day);
    onSelect(day);
  };
  return <MonthCalendar {...props} selected={selected} onSelect={select} />;
}

beforeEach(() => setCachedCountry('AU'));
afterEach(() => {
  cleanup();
  clearAllAuthCaches();
  setLookupLanguage('en');
});

test('turns to other months and chooses a day there', () => {
  setClock('2026-10-13T07:00[Australia/Brisbane]');
  const onSelect = vi.fn();
  const onMonthChange = vi.fn();
  render(<Host onSelect={onSelect} onMonthChange={onMonthChange} />);
  expect(screen.getByRole('button', { name: 'Tuesday 13 October 2026, Today' })).toBeDefined();

  press('Next month');
  press('Next month');
  expect(screen.getByRole('heading').textContent).toBe('December 2026');
  expect(onMonthChange.mock.calls).toEqual([['2026-11-01'], ['2026-12-01']]);
  press(/ 31 December/);
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('2026-12-31');
  expect(screen.getByRole('button', { pressed: true }).textContent).toBe('31');
});

test('days that are closed or out of range take no taps', () => {
  const onSelect = vi.fn();
  const marks = { '2026-10-18': { disabled: true }, '2026-10-19': { dotColor: 'red' } };
  const range = { minDate: '2026-10-12', maxDate: '2026-10-30' };
  render(<Host selected="2026-10-14" marks={marks} {...range} onSelect={onSelect} />);
  for (const day of [/ 11 /, / 18 /, / 31 /, /^Previous/, /^Next/]) press(day);
  expect(onSelect).not.toHaveBeenCalled();
  expect(screen.getByRole('heading').textContent).toBe('October 2026');
  for (const day of [/ 12 /, / 19 /, / 30 /]) press(day);
  expect(onSelect.mock.calls.flat()).toEqual(['2026-10-12', '2026-10-19', '2026-10-30']);
});

test('speaks Spanish', () => {
  setLookupLanguage('es');
  render(<Host selected="2026-10-14" onSelect={() => {}} />);
  expect(screen.getByRole('heading').textContent).toBe('octubre de 2026');
  expect(screen.getByRole('button', { name: /^miércoles,? 14 de octubre/ })).toBeDefined();
  expect(screen.getByText(/^lun/)).toBeDefined();
});
