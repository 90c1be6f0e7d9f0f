import * as fc from 'fast-check';
import { oneOf, sometimes } from '../steps';

// What happens to a weekly visit in a year.

export const FREQUENCIES = {
  Weekly: 7,
  Fortnightly: 14,
  '3 Weekly': 21,
  'Monthly (4w)': 28,
  '6 Weekly': 42,
} as const;
export const TIMES = [null, '07:15', '13:30'];

/** What a member changes in the form of a visit. */
export interface Edit {
  /** Another price of the mowing. */
  price?: true;
  /** Further work. */
  hedge?: true;
  note?: true;
  minutes?: number;
  /** By their places in the lists. */
  house?: number;
  member?: number;
  time?: number;
  /** To another day. */
  days?: number;
  every?: keyof typeof FREQUENCIES;
  /** After so many more visits or days, or never. */
  end?: { visits?: number; days?: number };
}

interface Deed {
  /** By its place among the open ones. */
  visit: number;
  phone: number;
  /** What happens to each call that changes a series. */
  calls?: 'served twice' | 'answer lost';
}

export type Step =
  | (Deed & { edit: Edit; forAll: boolean })
  | (Deed & { tap: 'done' | 'skip' | 'delete' | 'delete all' })
  | { bulk: keyof typeof FREQUENCIES; days: number; back: boolean; steps: number }
  /** Time passes, and the due visits are done or not. */
  | { days: number; areDone: boolean }
  /** The second phone's. */
  | { signal: 'goes' | 'is back' };

const place = fc.nat({ max: 2 });
const days = oneOf([4, fc.integer({ min: -3, max: 3 }).filter((n) => n !== 0)], [1, fc.constant(7)]);
const changes = {
  price: fc.constant(true as const),
  hedge: fc.constant(true as const),
  note: fc.constant(true as const),
  minutes: fc.constantFrom(30, 50, 90),
  house: place,
  member: place,
  time: place,
  days,
  every: fc.constantFrom(...(Object.keys(FREQUENCIES) as (keyof typeof FREQUENCIES)[])),
  end: oneOf<NonNullable<Edit['end']>>(
    [2, fc.record({ visits: fc.nat({ max: 6 }) })],
    [2, fc.record({ days: fc.integer({ min: 0, max: 100 }) })],
    [1, fc.constant({})],
  ),
};
const change = oneOf<Edit>(
  ...(Object.entries(changes) as [string, fc.Arbitrary<unknown>][]).map(
    ([name, value]): [number, fc.Arbitrary<Edit>] => [
      { days: 5, price: 3, hedge: 2, every: 2 }[name] ?? 1,
      fc.record({ [name]: value }) as fc.Arbitrary<Edit>,
    ],
  ),
);
const edit = fc.tuple(change, sometimes(change)).map(([one, other]) => ({ ...one, ...other }));

const deed = {
  visit: fc.nat({ max: 9 }),
  phone: fc.nat({ max: 1 }),
  calls: sometimes(fc.constantFrom('served twice', 'answer lost')),
};

/** When one fails, it is told in words. */
export const histories = fc
  .array(
    oneOf<Step>(
      [9, fc.record({ edit, forAll: fc.boolean(), ...deed })],
      [4, fc.record({ tap: fc.constantFrom('done', 'skip', 'delete', 'delete', 'delete all'), ...deed })],
      [6, fc.record({ bulk: fc.constantFrom(...(Object.keys(FREQUENCIES) as (keyof typeof FREQUENCIES)[])), days: fc.integer({ min: -3, max: 8 }), back: fc.boolean(), steps: fc.nat({ max: 1 }) })],
      [3, fc.record({ days: fc.integer({ min: 1, max: 40 }), areDone: fc.boolean() })],
      [3, fc.record({ signal: fc.constantFrom('goes', 'is back') })],
    ),
    { minLength: 1, maxLength: 20, size: 'max' },
  )
  .map((steps) => Object.assign(steps, { [fc.toStringMethod]: () => steps.map(inWords).join('') }));

export const inWords = (step: Step): string => `\n  - ${JSON.stringify(step)}`;
