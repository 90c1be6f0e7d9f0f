/*
 * Checks which ticked invoices can share a payment, and which others are then closed to ticking.
 * Invoices of two clients and one without a client go through `splitState`, once per row of the
 * table.
 */
import { expect, test } from 'vitest';
import { splitState } from './answerRules';

/**
 * The amount due is 3% above the face: `ann0` has 103 and 100, `ann1` 206 and 200. So 300 pays
 * both at face value, and 309 pays both with the fees.
 */
const of = (clientId: string, ...amounts: number[]) =>
  amounts.map((amountMinor, at) => ({
    id: `${clientId}${at}`,
    clientId,
    amountMinor: Math.round(amountMinor * 1.03),
    faceMinor: amountMinor,
  }));
const ann = of('ann', 100, 200, 300, 400, 500, 600, 700);
const bob = of('bob', 100, 200);
const nobody = of('', 300);
const all = [...ann, ...bob, ...nobody];

test.each([
  ['nothing ticked', 300, [], { total: 0, ready: false, blocked: ['0'] }],
  ['all of it', 300, ann.slice(0, 2), { total: 300, ready: true, blocked: ['bob0', 'bob1', '0'] }],
  ['all of it, with the card fees', 309, ann.slice(0, 2), { total: 309, ready: true }],
  ['a cent is missing', 301, ann.slice(0, 2), { ready: false }],
  ['one invoice is no split', 100, ann.slice(0, 1), { ready: false }],
  ['two clients', 300, [ann[0]!, bob[1]!], { ready: false }],
  ['six, the most', 2100, ann.slice(0, 6), { ready: true, blocked: ['ann6', 'bob0', 'bob1', '0'] }],
  ['seven', 2800, ann, { ready: false }],
] as const)('split: %s', (_case, paid, selected, expected) => {
  expect(splitState(paid, [...selected], all)).toMatchObject(expected);
});
