import { FunctionsFetchError } from '@supabase/supabase-js';
import { expect, onTestFinished, test } from 'vitest';
import { t } from '@/i18n/messages';
import { getClient } from './backend/state';
import {
  humanizeDbError,
  isMissingColumnError,
  isMissingRelationError,
  seasonalRejectionCopy,
} from './dbErrors';
import { StatusTracker } from './logging/status';

test.each([
  ['not authenticated: no session token, request not sent', 'common.dbErrSessionNeedsRefresh'],
  [' Please log in first. ', 'common.dbErrSessionNeedsRefresh'],
  [new Error('Request timed out'), 'common.dbErrNoConnection'],
  [new TypeError('Failed to fetch'), 'common.dbErrNoConnection'],
  [{ code: '', message: 'TypeError: Load failed' }, 'common.dbErrNoConnection'],
  [{ code: '', message: 'AbortError: signal is aborted without reason' }, 'common.dbErrNoConnection'],
  [new FunctionsFetchError(new TypeError('Network request failed')), 'common.dbErrNoConnection'],
  [
    { code: '23505', message: 'duplicate key value violates unique constraint "x"' },
    'common.dbErrAlreadyExists',
  ],
  ['daily_size_limit', 'common.dbErrDailySize'],
  ['expense_not_updated', 'expenses.couldNotSaveExpense'],
  ['assigned_to is not an active member', 'common.dbErrWorkerNotActive'],
  // These two also match a later pattern.
  ['permission denied for table network_links', 'common.dbErrNoPermission'],
  ['seasonal_quote_plan_unavailable: fetch again', 'client.quoteNeedsReview'],
  ['JWT EXPIRED', 'common.dbErrSessionExpired'],
  ['', 'common.dbErrFallbackGeneric'],
  [null, 'common.dbErrFallbackGeneric'],
  [{ message: 404 }, 'common.dbErrFallbackGeneric'],
  [
    { code: 'PGRST116', message: 'Cannot coerce the result to a single JSON object' },
    'common.dbErrFallbackGeneric',
  ],
] as const)('%j is told as %s', (failure, key) => {
  expect(humanizeDbError(failure)).toBe(t(key));
});

test('a session that has expired without a signal is told as no connection', () => {
  StatusTracker.setStatus('network', 'offline');
  onTestFinished(() => StatusTracker.setStatus('network', 'online'));
  expect(humanizeDbError('not authenticated: no session token, request not sent')).toBe(
    t('common.dbErrNoConnection'),
  );
});

test('a call before there is a client asks for a restart', () => {
  expect(() => getClient()).toThrow(
    expect.toSatisfy((error) => humanizeDbError(error) === t('common.dbErrSessionNeedsRefresh')),
  );
});

test.each(['mileage_invalid_date_2', 'The gate is closed.'])(
  'what no wording knows is shown as it came: %s',
  (text) => {
    expect(humanizeDbError({ message: text }, 'Could not save')).toBe(text);
  },
);

test.each([
  ['seasonal_plan_conflict', 'quickAdd.seasonalPlanConflict'],
  ['seasonal_moon_phase', 'firstRun.seasonalRejected'],
  ['Seasonal_plan_conflict', 'firstRun.seasonalRejected'],
  ['permission denied', 'firstRun.seasonalRejected'],
  [undefined, 'firstRun.seasonalRejected'],
] as const)('a seasonal booking refused for %s is told as %s', (reason, key) => {
  expect(seasonalRejectionCopy(reason)).toBe(t(key));
});

test.each([
  [{ code: 'PGRST204' }, 'column'],
  [{ message: 'column expenses.gst_code does not exist' }, 'column'],
  [{ message: "Could not find the 'vendor' column of 'expenses' in the schema cache" }, 'column'],
  [{ code: '42P01' }, 'relation'],
  [{ message: 'relation "expense_rules" does not exist' }, 'relation'],
  [{ message: 'Could not find the function public.log_time(p_column_id, column) in the cache' }, 'relation'],
  [{ code: '23505', message: 'duplicate key value' }, undefined],
  ['column vendor does not exist', undefined],
  [null, undefined],
])('%j: an older backend lacks a %s', (failure, missing) => {
  expect([isMissingColumnError(failure), isMissingRelationError(failure)]).toEqual([
    missing === 'column',
    missing === 'relation',
  ]);
});
