import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { signInOnSite } from '../../../tests/support/site.ts';
import type { CrewPayRequest } from './wire.ts';

const backend = freshBackend();
const ACCOUNTANT = 'books@sums.example';

async function ask(headers: Record<string, string>, businessId = people.owner.id) {
  const request: CrewPayRequest = { businessId, startKey: null, endKey: null, isRegistered: true };
  const url = `${backend.regions.AU.url}/functions/v1/books-crew-pay`;
  return (await fetch(url, { method: 'POST', headers, body: JSON.stringify(request) })).json();
}

test('an accountant gets the sum alone, only of who has invited them, and until that is revoked', async () => {
  const { db } = backend.regions.AU;
  await db.query('update business_members set hourly_rate = 30 where user_id = $1', [people.crew.id]);
  await backend.insert(
    'time_entries',
    [people.crew.id, people.office.id].map((user_id) => ({
      business_id: people.owner.id,
      user_id,
      scheduled_date: '2025-07-01',
      clock_in: '2025-07-01T00:00:00Z',
      clock_out: '2025-07-01T08:00:00Z',
    })),
  );
  const accountant_email = ` ${ACCOUNTANT.toUpperCase()}`;
  await backend.insert('accountant_links', [{ user_id: people.owner.id, accountant_email }]);
  const session = await signInOnSite(backend, ACCOUNTANT);

  expect(await ask(session)).toEqual({ success: true, crew: { total: 240, missingRates: 1 } });
  expect(await ask(session, people.stranger.id)).toEqual({ success: false, code: 'access_denied' });
  expect(await ask({})).toEqual({ success: false, code: 'not_signed_in' });
  await db.query('update accountant_links set revoked_at = now()');
  expect(await ask(session)).toEqual({ success: false, code: 'access_denied' });
});
