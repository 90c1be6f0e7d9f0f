import { expect, test } from 'vitest';
import { placeAutocompleteUrl } from '../../../supabase/functions/_shared/places';
import { mergePlacePredictions, resolvePlacesCountry, stripCountry } from './places';

test.each([
  [['uk', 'AU'], 'gb'],
  [[' GB '], 'gb'],
  [['AUS', null, 'US'], 'us'],
  [['', undefined, 'a1'], null],
])('the country of %j is %s', (candidates, expected) => {
  expect(resolvePlacesCountry(...candidates)).toBe(expected);
});

const BRISTOL = { lat: 51.47, lng: -2.58 };

test.each([
  [null, null, true, ''],
  ['au', null, false, '&region=au&components=country:au'],
  [null, BRISTOL, false, '&location=51.47,-2.58&radius=50000'],
  ['gb', BRISTOL, true, '&region=uk&components=country:gb&location=51.47,-2.58&radius=50000&strictbounds'],
])('a request in %s near %j, strict: %s', (country, bias, strict, end) => {
  expect(placeAutocompleteUrl(' 3/12 A&B ', 'k+y', '1_a', country, bias, strict)).toBe(
    `/maps/api/place/autocomplete/json?key=k%2By&input=3%2F12%20A%26B&sessiontoken=1_a&types=address${end}`,
  );
});

test('a place stands once, where it came first, and only with an id', () => {
  const [a, b] = [{ place_id: 'a' }, { place_id: 'b' }];
  expect(mergePlacePredictions([b, {}], [a, { ...b }, { place_id: '' }])).toEqual([b, a]);
});

test.each([
  ['12 Elm St, Enmore, AUSTRALIA', '12 Elm St, Enmore'],
  ['Australia', 'Australia'],
  ['1 High St,, Perth ,Western Australia', '1 High St, Perth, Western Australia'],
  ['4 Mill Rd, Ireland, UK, ', '4 Mill Rd, Ireland'],
  [' , ', ''],
])('%s without its country is %s', (address, expected) => {
  expect(stripCountry(address)).toBe(expected);
});
