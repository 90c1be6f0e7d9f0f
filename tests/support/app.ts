import { startSession } from '../../local/auth/sessions.ts';
import type { Backend } from '../../local/backend.ts';
import { initRegionalClient } from '../../src/core/backend/client.ts';
import { enterAsGuest } from '../../src/core/backend/guest.ts';
import { bundledConfig, getClient } from '../../src/core/backend/state.ts';
import { people, type PersonName } from './people.ts';
import { signInOnSite } from './site.ts';

/** Signs the app under test in. Its own client keeps the session, as after a sign-in by hand. */
export async function signInApp({ regions }: Backend, who: PersonName): Promise<void> {
  await initRegionalClient();
  const { error } = await getClient().auth.setSession(await startSession(regions.AU, people[who].id));
  if (error) throw error;
}

/** Until the app signs in again, its code reads as an accountant whom the business has invited. */
export async function enterAsAccountant(backend: Backend, business: string): Promise<void> {
  const email = 'pat@books.example';
  await backend.regions.AU.db.query(
    'insert into accountant_links (user_id, accountant_email) values ($1, $2) on conflict do nothing',
    [business, email],
  );
  const session = await signInOnSite(backend, email);
  enterAsGuest(bundledConfig('AU'), { id: business, country: null, tzid: null }, session, () => {});
}
