import { expect, test } from 'vitest';
import { setClock } from '../../../../tests/support/clock.ts';
import { t } from '@/i18n/messages';
import { smartCompletedAt } from './complete';
import { seasonalCompletionFailureCopy } from './seasonalVisit';

const NOW = '2025-04-06T23:40:00.000Z';

test.each([
  ['today’s job', { scheduled_date: '2025-04-07' }, NOW],
  ['yesterday’s: at 17:00 then', { scheduled_date: '2025-04-06' }, '2025-04-06T07:00:00.000Z'],
  ['yesterday’s, started today', { scheduled_date: '2025-04-06', started_at: '2025-04-06T23:00:00Z' }, NOW],
  [
    'a stopped timer',
    { scheduled_date: '2025-04-06', completed_at: '2025-04-06T01:00:00Z' },
    '2025-04-06T01:00:00Z',
  ],
  ['an unreadable day', { scheduled_date: '2025-00-99' }, NOW],
])('when was it completed: %s', (_case, job, time) => {
  setClock('2025-04-07T09:40[Australia/Brisbane]');
  expect(smartCompletedAt(job)).toBe(time);
});

test.each([
  [new Error('access denied'), 'common.dbErrNoPermission'],
  [new Error('plan_not_active'), 'seasonals.completeNotAllowed'],
  [undefined, 'seasonals.completeOnlineRequired'],
] as const)('a season’s visit that failed with %s', (failure, key) => {
  expect(seasonalCompletionFailureCopy(failure)).toBe(t(key));
});
