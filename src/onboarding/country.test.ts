import { expect, test } from 'vitest';
import { normalizeBusinessCountry } from '../../supabase/functions/_shared/country';
import { countryForOnboardingSave, resolveOnboardingCountry } from './country';

test.each([
  [' uk ', 'GB'],
  ['nz', 'NZ'],
  ['FR', null],
  ['', null],
  [61, null],
  [null, null],
])('%j is the country %s', (written, country) => {
  expect(normalizeBusinessCountry(written)).toBe(country);
});

test.each([
  [null, 'UK', 'GB'],
  ['IE', 'US', 'US'],
  ['nz', 'AU', 'NZ'],
  [undefined, undefined, 'AU'],
])('with %s stored, in the region %s, %s is offered', (stored, region, country) => {
  expect(resolveOnboardingCountry(stored, region)).toBe(country);
});

test.each([
  ['US', null, undefined, 'US'],
  ['UK', null, '', 'GB'],
  ['GB', 'uk', 'GB', 'GB'],
  ['CA', 'fr ', 'FR', 'CA'],
  ['US', 'AU', 'NZ', null],
  ['NZ', null, 'NZ', null],
  ['FR', null, null, null],
])('%s is chosen, %s was stored and %s is now: saves %s', (selected, before, now, saved) => {
  const save = () => countryForOnboardingSave(selected, before, now);
  if (saved) expect(save()).toBe(saved);
  else expect(save).toThrow();
});
