import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { field, type } from '../../../tests/support/fields';
import type { ProfileForm } from '../types';
import { formOf } from '../screen/load';
import { settingsStore } from '../screen/store';
import { useSettingsStore } from '../screen/useSettingsStore';
import { FinancialsSection } from './FinancialsSection';

afterEach(cleanup);

function Section() {
  const { store, settings } = useSettingsStore();
  const { profile } = settings;
  const hideTaxFields = ['AU', 'US', 'GB'].includes(profile.country);
  return (
    <FinancialsSection
      part="banktax"
      profile={profile}
      setProfile={store.editProfile}
      hideTaxFields={hideTaxFields}
    />
  );
}

function show(start: Partial<ProfileForm>) {
  settingsStore().editProfile({ ...formOf({}), ...start });
  render(<Section />);
}
const namesOf = (role: string) =>
  screen.queryAllByRole(role).map((found) => found.getAttribute('aria-label'));
const choose = (name: string) => fireEvent.click(screen.getByRole('radio', { name }));

test.each([
  [
    'AU',
    ['Bank Name', 'BSB', 'Account #', 'PayID / PayTo (Optional)'],
    ['GST accounting basis', 'BAS lodged'],
  ],
  ['GB', ['Bank Name', 'Sort Code', 'Account #'], []],
  ['US', ['Bank Name', 'Routing / Branch', 'Account #'], []],
  ['NZ', ['IRD Number', 'GST Rate (%)', 'Bank Name', 'Routing / Branch', 'Account #'], []],
  [
    'CA',
    ['BN/GST Number', 'GST/HST Rate (%)', 'Bank Name', 'Routing / Branch', 'Account #'],
    ['Provincial Tax'],
  ],
])('a registered business in %s has the fields %j and the choices %j', (country, fields, choices) => {
  show({ country, is_gst_registered: true });
  expect([namesOf('textbox'), namesOf('radiogroup')]).toEqual([fields, choices]);
});

test('a provincial tax brings its usual rate, and takes it along', () => {
  show({ country: 'CA', is_gst_registered: true });
  choose('QST');
  expect(field('QST Rate (%)').value).toBe('9.975');
  choose('None');
  expect(settingsStore().get().profile).toMatchObject({ secondary_tax_label: '', secondary_tax_rate: '' });
});

test('a tax rate that won’t be saved is named', () => {
  show({ country: 'NZ', is_gst_registered: true });
  const wrong = ['', '0', '30,5', 'ten', '12,5', '30'].filter((rate) => {
    type('GST Rate (%)', rate);
    return screen.queryByText(/this value won't be saved and invoices will use the default \(15%\)/);
  });
  expect(wrong).toEqual(['0', '30,5', 'ten']);
});

test('bank details are shown on invoices only when they are complete', () => {
  show({ country: 'US', bank_bsb: '1', show_bank_on_invoices: true });
  const isShown = () => screen.getByRole('switch', { name: 'Show on invoices' }).getAttribute('aria-checked');
  expect(isShown()).toBe('false');
  type('Account #', '2');
  expect(isShown()).toBe('true');
  screen.getByText(/^A connected bank feed matches/);
});

test('a PayID alone is always on invoices, and stays there when an account comes beside it', () => {
  show({ country: 'AU' });
  screen.getByText('Enter your bank details above to show them on invoices.');
  type('PayID / PayTo (Optional)', '0491 570 006');
  const shown = screen.getByRole('switch', { name: 'Show on invoices' });
  expect([shown.getAttribute('aria-checked'), shown.getAttribute('aria-disabled')]).toEqual(['true', 'true']);
  screen.getByText(/^Bank transfers can't be automatically reconciled/);
  type('BSB', '062-000');
  type('Account #', '1234');
  expect([shown.getAttribute('aria-checked'), shown.getAttribute('aria-disabled')]).toEqual(['true', null]);
});
