/*
 * Pins down how trip labels shrink to fit a card: first a whole address, then the split of a label
 * into name and address, then both lines of the card.
 */
import { expect, test } from 'vitest';
import { aTrip } from '../../../tests/support/records';
import { shortAddress, tripEnd, tripLines } from './tripLabels';

// Street words are shortened only before the first comma and only as whole words, so "Court Road
// Estate" and "Closet" stay. States count only in capitals: "qld" is kept while its postcode goes.
// "4000" would be cut to nothing, so the whole label is used.
test.each([
  ['12 Smith Street, Brisbane QLD 4000, Australia', '12 Smith St, Brisbane'],
  ['1175  S Gilpin street,\nDenver, CO 80210-1234, USA ', '1175 S Gilpin St, Denver'],
  ['3 Court Street, Court Road Estate', '3 Ct St, Court Road Estate'],
  ['8 Closet Lane, Ayr qld 4000', '8 Closet Ln, Ayr qld'],
  ['1 High St, Perth, Western Australia', '1 High St, Perth, Western Australia'],
  ['4000', '4000'],
])('%s is short for %s', (address, short) => {
  expect(shortAddress(address)).toBe(short);
});

// A job's label is split at its first comma. A custom one is split only if a digit follows, so
// "Smith, Jones and Co" stays whole.
test.each([
  ['start', 'Start location', 'Home', ''],
  ['start', 'Punto de partida', 'Home', ''], // made by a phone in Spanish
  ['end', '5 Home Road, Bexley NSW 2207', 'Home', '5 Home Rd, Bexley'],
  ['job', 'Smith, Jones and Co', 'Smith', 'Jones and Co'],
  ['job', 'Ada Fern', 'Ada Fern', ''],
  ['custom', 'Smith, Jones and Co', 'Smith, Jones and Co', ''],
  ['custom', 'Tool Shed, 3 Park Road, Ayr', 'Tool Shed', '3 Park Rd, Ayr'],
  ['custom', '3 Park Road, Ayr QLD 4807', '3 Park Rd', '3 Park Rd, Ayr'],
])('an end of kind %s, %s', (kind, label, name, address) => {
  expect(tripEnd(kind, label)).toEqual({ name, address });
});

test('a card’s lines are cut where they grow too long, and a missing address leaves a dot', () => {
  const trip = aTrip({
    from_kind: 'custom',
    from_label: 'Exactly sixteen.',
    to_label: 'Seventeen letters, 12 Bartholomew Street, Ayr',
  });
  // The name has 17 characters against a limit of 16: 15 are kept and the ellipsis is the 16th.
  expect(tripLines(trip)).toEqual({
    title: 'Exactly sixteen. → Seventeen lette…',
    addresses: '· → 12 Bartholomew St, Ayr',
  });
  expect(tripLines({ ...trip, to_label: 'Ada' }).addresses).toBeNull();
});
