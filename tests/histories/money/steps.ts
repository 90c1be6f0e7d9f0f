import * as fc from 'fast-check';
import type { Fault } from '../../../local/faults.ts';
import type { Outcome } from '../../../local/outside/cards/processor.ts';
import type { Fate } from '../steps';

// What can happen to the money of a small business: its owner and the office have a phone each, its clients the
// invoice's page, and the card processor and the bank tell of payments when they like.

export const DEEDS = [
  'save',
  'send',
  'bill and charge',
  'charge',
  'take card',
  'mark paid',
  'undo',
  'void',
  'close day',
  'close day by card',
  'reload',
] as const;

/** A member does something with a row of the invoices screen, as the phone shows it. */
export interface Deed {
  phone: 0 | 1;
  does: (typeof DEEDS)[number];
  row: number;
  /** The invoice gets another total. */
  raised?: true;
  /** What becomes of the phone's requests. What isn't listed is served. */
  fates?: Fate[];
  /** So many requests later, the card processor fails one of the backend's. */
  processor?: { later: number; fault: Fault };
}

export type Step =
  | Deed
  | { client: 'opens page' | 'pays' | 'takes the settling bank' | 'is declined'; which: number }
  | { processor: 'tells' | 'settles' | 'fails' | 'refunds'; which: number }
  | { bank: 'gets a deposit' | 'tells' | 'is confirmed' | 'is undone'; which: number }
  | { server: 'works' };

/** What happens while another step is under way, so many requests after its beginning. */
export interface Meanwhile {
  later: number;
  step: Step;
}

export type Happening = Step & { meanwhile?: Meanwhile };

export const OUTCOMES = {
  pays: 'succeeds',
  'takes the settling bank': 'settles_later',
  'is declined': 'declines',
} satisfies Record<string, Outcome>;

const sometimes = <T>(value: fc.Arbitrary<T>) =>
  fc.oneof({ weight: 2, arbitrary: fc.constant(undefined) }, { weight: 1, arbitrary: value });
const place = fc.nat({ max: 4 });

const fates = fc
  .tuple(
    fc.nat({ max: 12 }),
    fc.constantFrom<Fate[]>('answer lost', 'answer lost', 'cut', 'refused'),
    fc.integer({ min: 1, max: 3 }),
  )
  .map(([served, fate, times]) => [...Array<Fate>(served).fill('served'), ...Array<Fate>(times).fill(fate)]);

const deed = fc.record({
  phone: fc.constantFrom(0, 1),
  does: fc.constantFrom(...DEEDS),
  row: place,
  raised: sometimes(fc.constant(true as const)),
  fates: sometimes(fates),
  processor: sometimes(
    fc.record({ later: fc.nat({ max: 3 }), fault: fc.constantFrom<Fault[]>('lost-answer', 'cut') }),
  ),
});

const step: fc.Arbitrary<Step> = fc.oneof(
  { weight: 10, arbitrary: deed },
  {
    weight: 4,
    arbitrary: fc.record({
      client: fc.constantFrom('opens page', 'opens page', 'pays', 'takes the settling bank', 'is declined'),
      which: place,
    }),
  },
  {
    weight: 4,
    arbitrary: fc.record({
      processor: fc.constantFrom('tells', 'tells', 'settles', 'fails', 'refunds'),
      which: place,
    }),
  },
  {
    weight: 3,
    arbitrary: fc.record({
      bank: fc.constantFrom('gets a deposit', 'tells', 'is confirmed', 'is undone'),
      which: place,
    }),
  },
  { weight: 2, arbitrary: fc.constant({ server: 'works' } as const) },
);

/** When one fails, it is told in words. */
export const histories = fc
  .array(
    fc
      .tuple(step, sometimes(fc.record({ later: fc.nat({ max: 30 }), step })))
      .map(([first, meanwhile]): Happening => ({ ...first, meanwhile })),
    { minLength: 1, maxLength: 8, size: 'max' },
  )
  .map((steps) => Object.assign(steps, { [fc.toStringMethod]: () => steps.map(inWords).join('') }));

const inWords = (happening: Happening): string =>
  `\n  - ${Object.entries(happening)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => `${key} ${typeof value === 'string' ? value : JSON.stringify(value)}`)
    .join(', ')}`;
