import { startSession } from '../../local/auth/sessions.ts';
import type { Backend } from '../../local/backend.ts';
import { initRegionalClient } from '../../src/core/backend/client.ts';
import { getClient } from '../../src/core/backend/state.ts';
import { people, type PersonName } from './people.ts';

/** Signs the app under test in. Its own client keeps the session, as after a sign-in by hand. */
export async function signInApp({ regions }: Backend, who: PersonName): Promise<void> {
  await initRegionalClient();
  const { error } = await getClient().auth.setSession(await startSession(regions.AU, people[who].id));
  if (error) throw error;
}
