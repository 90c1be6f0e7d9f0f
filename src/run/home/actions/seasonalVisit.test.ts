import { expect, test } from 'vitest';
import { t } from '@/i18n/messages';
import { seasonalCompletionFailureCopy } from './seasonalVisit';

test.each([
  [new Error('access denied'), 'common.dbErrNoPermission'],
  [new Error('plan_not_active'), 'seasonals.completeNotAllowed'],
  [undefined, 'seasonals.completeOnlineRequired'],
] as const)('a season’s visit that failed with %s', (failure, key) => {
  expect(seasonalCompletionFailureCopy(failure)).toBe(t(key));
});
