/*
 * Covers both ways a failed call is judged. With the app signed in to a test backend, the first
 * table plants a fault on the function's path and compares the error that `invoke` throws. The
 * second passes codes and stored answers straight to `settledElsewhere`.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { t } from '@/i18n/messages';
import { invoke, settledElsewhere } from './reconcileCall';

const backend = freshBackend();
beforeAll(() => signInApp(backend, 'owner'));
// Needed because a planted fault is set to repeat without end and would otherwise reach the next
// case.
beforeEach(() => backend.faults.reset());

/**
 * Without a code the payment may have been recorded, so `transport` is true and the message is the
 * general one.
 */
const UNSURE = { code: undefined, transport: true, message: t('invoices.reconcileReadFailed') };
const settled = { mode: 'full', amountCents: 9000 };

test.each([
  [
    'a code is a sure answer',
    { status: 429, body: { code: 'reconcile_rate_limited' } },
    {
      code: 'reconcile_rate_limited',
      transport: false,
      message: t('invoices.reconcileRateLimited'),
    },
  ],
  [
    'also under a good status',
    { status: 200, body: { success: false, code: 'reconcile_settle_conflict', settled } },
    {
      code: 'reconcile_settle_conflict',
      transport: false,
      settled,
    },
  ],
  ['only true is a success', { status: 200, body: { success: 'true' } }, UNSURE],
  ['a page of a proxy', { status: 502, body: '<html>' }, UNSURE],
  [
    'a function stopped midway may have done its work',
    { status: 546, body: { code: 'WORKER_LIMIT' } },
    UNSURE,
  ],
  ['no answer', 'lost-answer', UNSURE],
] as const)('%s', async (_case, fault, expected) => {
  backend.faults.next({ path: '/functions/v1/confirm-statement-payment' }, fault, { times: Infinity });
  await expect(invoke('confirm-statement-payment', {})).rejects.toMatchObject(expected);
});

// Only the conflict code with a known mode and a numeric amount is passed on; the string '9000'
// gives null.
test.each([
  ['reconcile_settle_conflict', settled, settled],
  ['reconcile_credit_used', settled, null],
  ['reconcile_settle_conflict', { ...settled, mode: 'tip' }, null],
  ['reconcile_settle_conflict', { ...settled, amountCents: '9000' }, null],
])('%s with %j', (code, told, expected) => {
  expect(settledElsewhere(code, told)).toEqual(expected);
});
