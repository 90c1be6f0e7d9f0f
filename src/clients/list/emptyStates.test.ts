import { expect, test } from 'vitest';
import { emptyKind, failureKeys } from './emptyStates';

const known = { clients: false, archived: false, owing: false, autopay: false };
const unknown = { clients: true, archived: true, owing: true, autopay: true };
const usual = {
  filter: 'all',
  query: '',
  unknown: known,
  isLoading: false,
  isOffline: false,
  hasClients: false,
} as const;

test.each([
  ['a load runs', { isLoading: true, isOffline: true }, 'loading'],
  [
    'offline with nothing saved, under any filter',
    { filter: 'archived', isOffline: true, unknown },
    'offline',
  ],
  ['offline with saved clients', { filter: 'owing', isOffline: true, hasClients: true, unknown }, 'unknown'],
  ['a failed read is not "no match"', { query: 'x', unknown: { ...known, clients: true } }, 'unknown'],
  ['nor is it "nobody has AutoPay"', { filter: 'autopay', unknown: { ...known, autopay: true } }, 'unknown'],
  [
    'other reads than its own failed',
    { filter: 'noEmail', unknown: { ...unknown, clients: false } },
    'noEmail',
  ],
  [
    'the archive needs no active list',
    { filter: 'archived', unknown: { ...known, clients: true } },
    'archived',
  ],
  ['a search under a filter', { filter: 'owing', query: 'x' }, 'noMatch'],
] as const)('no rows: %s', (_case, situation, expected) => {
  expect(emptyKind({ ...usual, ...situation })).toBe(expected);
});

test.each([
  ['all', true, ['owing', 'clients']],
  ['all', false, ['clients']],
  ['autopay', true, ['clients', 'autopay']],
  ['archived', true, ['archived']],
] as const)('with every read failed, under "%s" and with finances %s', (filter, seesFinances, named) => {
  expect(failureKeys(filter, unknown, seesFinances)).toEqual(named.map((name) => `phase5.${name}LoadFailed`));
});
