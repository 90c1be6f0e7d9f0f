import { getCachedUserId, hydrateAuthCache } from '@/core/identity';
import { currentScope, type Scope } from '@/timer/store/lists';

/** Who is signed in. The system may have woken the app for a moment: then it is still on the phone alone. */
export async function findScope(): Promise<Scope | null> {
  if (!getCachedUserId()) await hydrateAuthCache();
  return currentScope();
}
