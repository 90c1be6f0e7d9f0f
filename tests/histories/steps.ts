import * as fc from 'fast-check';

// What can happen to a small business with one phone that its members share.

/** The app is killed at this write to the device's store, counted from 1. If `isStored`, the write still succeeds. */
export interface Killed {
  atWrite: number;
  isStored: boolean;
}

/**
 * What happens to a request. "cut": it isn't sent. "stalled": the app gives up after a long wait. "late": the backend
 * gets it after that. "after late ones": the late requests arrive first.
 */
export type Fate =
  | 'served'
  | 'served twice'
  | 'cut'
  | 'stalled'
  | 'answer lost'
  | 'refused'
  | 'late'
  | 'after late ones'
  | 'killed';

export const CHANGES = [
  'note',
  'price',
  'done',
  'start',
  'stop',
  'move',
  'move all following',
  'delete',
] as const;

/** The member changes a visit, by its place in the list. */
export interface Change {
  change: (typeof CHANGES)[number];
  visit: number;
  /** The visit is on the screen, but no longer in the phone's copy, which is full. */
  isFar?: boolean;
  /** If the phone has a network, the change is sent at once if possible. Otherwise it is queued. */
  online?: Online;
}

export interface Online {
  /** What happens to its requests, and to those of changes that wait before it. */
  fates: Fate[];
  /** What happens while the first request is on its way. */
  meanwhile?: 'note' | 'price' | 'other member';
  /** If the change is a note, it is never queued. */
  orNotAtAll?: boolean;
}

export type Step = (
  | Change
  | { add: 'visit' | 'next visit' | 'client' | 'client phone' | 'clock in' | 'clock out' }
  /** Somebody changes it on another device. */
  | { elsewhere: 'note' | 'price' | 'done' | 'start' | 'move' | 'hand over' | 'client phone'; visit: number }
  | { sync: Fate[]; meanwhile?: Change | 'other member'; inBothTabs?: boolean }
  | { phone: 'load' | 'other member' | 'restart' | 'another tab' | 'queue nearly full' }
) & { killed?: Killed };

export const oneOf = <T>(...weighted: [weight: number, arbitrary: fc.Arbitrary<T>][]) =>
  fc.oneof(...weighted.map(([weight, arbitrary]) => ({ weight, arbitrary })));
export const sometimes = <T>(value: fc.Arbitrary<T>) =>
  oneOf<T | undefined>([2, fc.constant(undefined)], [1, value]);

const visit = fc.nat({ max: 3 });
const isFar = oneOf<boolean>([7, fc.constant(false)], [1, fc.constant(true)]);
const changeFields = { change: fc.constantFrom(...CHANGES), visit, isFar };
const change = fc.record(changeFields);
const killed = sometimes(fc.record({ atWrite: fc.integer({ min: 1, max: 5 }), isStored: fc.boolean() }));
const FATES: Fate[] = [
  'served',
  'served',
  'served',
  'answer lost',
  'answer lost',
  'cut',
  'stalled',
  'refused',
  'late',
  'after late ones',
];
const fate = fc.constantFrom(...FATES);
const online = fc.record({
  fates: fc.array(fate, { maxLength: 3 }),
  meanwhile: sometimes(fc.constantFrom('note', 'price', 'other member')),
  orNotAtAll: sometimes(fc.constant(true)),
});

const plays = fc.array(
  oneOf<Step>(
    [9, fc.record({ ...changeFields, killed })],
    [9, fc.record({ ...changeFields, online, killed })],
    [
      5,
      fc.record({
        add: fc.constantFrom('visit', 'next visit', 'client', 'client phone', 'clock in', 'clock out'),
        killed,
      }),
    ],
    [
      5,
      fc.record({
        elsewhere: fc.constantFrom('note', 'price', 'done', 'start', 'move', 'hand over', 'client phone'),
        visit,
      }),
    ],
    [
      6,
      fc.record({
        sync: fc.array(fate, { maxLength: 6 }),
        meanwhile: sometimes(oneOf<Change | 'other member'>([3, change], [1, fc.constant('other member')])),
        inBothTabs: sometimes(fc.constant(true)),
        killed,
      }),
    ],
    [
      4,
      fc.record({
        phone: fc.constantFrom('load', 'load', 'other member', 'restart', 'another tab', 'queue nearly full'),
      }),
    ],
  ),
  { minLength: 1, maxLength: 12 },
);

/** A failing history is printed in words. Any member may have the phone at first. */
export const histories = fc
  .tuple(fc.nat({ max: 2 }), plays)
  .map(([others, steps]) => [...Array<Step>(others).fill({ phone: 'other member' }), ...steps])
  .map((steps) => Object.assign(steps, { [fc.toStringMethod]: () => inWords(steps) }));

const inWords = (steps: Step[]): string =>
  steps
    .map(({ killed: death, ...step }) => {
      const words = Object.entries(step).map(([key, value]) =>
        value === undefined ? '' : `${key} ${typeof value === 'string' ? value : JSON.stringify(value)}`,
      );
      const end = death ? `killed ${death.isStored ? 'after' : 'before'} write ${death.atWrite}` : '';
      return `\n  - ${[...words, end].filter(Boolean).join(', ')}`;
    })
    .join('');
