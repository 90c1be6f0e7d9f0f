import { expect, test } from 'vitest';
import { serviceStateFor, validServiceState } from './serviceState.ts';

test.each([
  ['12 Elm St, Springfield, IL 62701, USA', null, 'IL'],
  ['12 Elm St, Springfield, IL 62701-1234, United States of America ', null, 'IL'],
  ['Austin, Texas 78701', null, 'TX'],
  ['Albany, new york', null, 'NY'],
  ['12 Elm St, Austin, TX, 78701, United States', null, 'TX'], // from the phone's contacts
  ['12 Elm St, Austin, TX, 78701-1234, Estados Unidos', null, 'TX'],
  ['12 Elm St, Washington, 15301, United States', null, null], // the town, in Pennsylvania
  ['Austin, TX 78701, EE. UU.', null, 'TX'],
  ['Austin, TX 78701', 'CA', null], // they disagree
  ['Austin, TX 78701', 'texas', 'TX'],
  ['', 'ny', 'NY'],
  [null, 'New York', 'NY'],
  ['Springfield IL 62701', 'IL', 'IL'], // without a comma the state can't be told from the town
  ['Springfield IL 62701', null, null],
  ['Sydney, NSW 2000', null, null],
])('%j with %j on record is in %s', (address, onRecord, state) =>
  expect(serviceStateFor(address, onRecord)).toBe(state),
);

test('takes the code of a state, but no name', () => {
  expect([' dc ', 'PR', 'Ohio', null].map(validServiceState)).toEqual([true, false, false, false]);
});
