import 'fake-indexeddb/auto';
import { beforeAll, expect, test } from 'vitest';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { billingSeasonMoveCopy, moveBillingSeasonVisit } from './seasonMove';

const backend = freshBackend();
beforeAll(() => signInApp(backend, 'owner'));

test.each([
  [{}, 'seasonal_move_invalid'],
  [[], 'seasonal_move_invalid'],
  [{ refused: true }, { status: 'refused', reason: 'seasonal_move_stale' }],
])('a season whose move is answered with %j', async (body, expected) => {
  backend.faults.next({ path: '/rest/v1/rpc/move_billing_season_visit' }, { status: 200, body });
  const days = { originalDate: '2025-03-01', newDate: '2025-03-10' };
  const move = moveBillingSeasonVisit({ jobId: 'j1', ...days, updates: {} });
  if (typeof expected === 'string') await expect(move).rejects.toThrow(expected);
  else expect(await move).toEqual(expected);
  expect(billingSeasonMoveCopy('seasonal_move_stale')).toMatch("so the rest of the series wasn't moved");
});
