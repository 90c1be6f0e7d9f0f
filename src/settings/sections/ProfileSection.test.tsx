import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { type } from '../../../tests/support/fields';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import { people } from '../../../tests/support/people';
import '../../../tests/support/screens';
import { press } from '../../../tests/support/taps';
import { getRegionConfig, setRegionConfigInForce } from '@/core/backend/state';
import { getCachedCountry, setCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import { settingsStore } from '../screen/store';
import { ProfileView } from '../screen/views/ProfileView';

const backend = freshBackend();
const phone = ownerSettings(backend);
const RPC = { path: '/rest/v1/rpc/set_business_country' };

beforeEach(async () => {
  setCachedCountry('AU');
  await phone.business({ stripe_account_id: null, invoice_setup_complete: false, custom_tax_rate: 8 });
  render(<ProfileView />);
});
afterEach(cleanup);

function choose(country: string) {
  press(/^Business country/);
  fireEvent.click(screen.getByRole('radio', { name: country }));
}
const closed = () => expect.poll(() => screen.queryByRole('radio')).toBeNull();
const storedCountry = async () => {
  const { rows } = await backend.regions.AU.db.query('select country from profiles where id = $1', [
    people.owner.id,
  ]);
  return rows[0].country;
};

test('another country is saved at once, and what follows from it changes', async () => {
  choose('New Zealand');
  await closed();
  expect([await storedCountry(), getCachedCountry()]).toEqual(['NZ', 'NZ']);
  screen.getByRole('button', { name: 'Business country: New Zealand' });
  screen.getByPlaceholderText('021 000 0000');
  expect(settingsStore().get().profile.custom_tax_rate).toBe('');
  // The switch that only Australia has is gone.
  expect(settingsStore().get().cardSwap).toBeNull();
});

test('who corrects the country to Britain sees that they bear the card fee', async () => {
  const config = getRegionConfig()!;
  onTestFinished(() => setRegionConfigInForce(config));
  setRegionConfigInForce({ ...config, region: 'UK' });
  choose('United Kingdom');
  await closed();
  expect(settingsStore().get().profile.default_pass_fees).toBe(false);
});

test('an owner who chose another country by mistake has their own tax rate back with the right one', async () => {
  choose('New Zealand');
  await closed();
  choose('Australia');
  await closed();
  await settingsStore().saveAll();
  const { rows } = await backend.regions.AU.db.query(
    'select country, custom_tax_rate::float from profiles where id = $1',
    [people.owner.id],
  );
  expect(rows).toEqual([{ country: 'AU', custom_tax_rate: 8 }]);
});

test.each([
  ['country_change_requires_support', 'settings.countryChangeRequiresSupport'],
  ['owner_required', 'settings.countryOwnerRequired'],
  ['something else', 'settings.countrySaveError'],
] as const)('a change that is refused with "%s" leaves the country', async (message, key) => {
  backend.faults.next(RPC, { status: 400, body: { code: 'P0001', message } });
  choose('New Zealand');
  await closed();
  expect(screen.getByRole('alert').textContent).toBe(t(key));
  screen.getByRole('button', { name: 'Business country: Australia' });
  expect(getCachedCountry()).toBe('AU');
});

test('a country whose accounts are kept elsewhere isn’t taken', async () => {
  choose('United States');
  await closed();
  expect(screen.getByRole('alert').textContent).toBe(t('settings.countryChangeRequiresSupport'));
  expect([await storedCountry(), getCachedCountry()]).toEqual(['AU', 'AU']);
});

test('a country that the backend doesn’t confirm isn’t taken over', async () => {
  backend.faults.next(RPC, { status: 200, body: 'AU' });
  choose('New Zealand');
  await closed();
  expect(screen.getByRole('alert').textContent).toBe(t('settings.countrySaveError'));
});

test('a country whose confirmation was lost counts everywhere', async () => {
  backend.faults.next(RPC, 'lost-answer');
  choose('New Zealand');
  await closed();
  await screen.findByRole('button', { name: 'Business country: New Zealand' });
  expect(getCachedCountry()).toBe('NZ');
});

test('what is wrong with a field stands below it', async () => {
  type('Business Name', '  ');
  type('Email', 'olive@field');
  await settingsStore().runSettingsSave();
  const alerts = await screen.findAllByRole('alert');
  expect(alerts.map(({ textContent }) => textContent)).toEqual([
    t('settings.enterBusinessName'),
    t('settings.enterValidEmail'),
  ]);
  phone.edit({ business_name: 'Fern & Field', email: '' });
});
