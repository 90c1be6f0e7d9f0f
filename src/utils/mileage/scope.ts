import { getCachedUserId, hydrateAuthCache } from '@/core/identity';
import { currentScope, type Scope } from '@/timer/store/lists';

/** The signed-in member. Loads the stored sign-in first if the app was started in the background. */
export async function findScope(): Promise<Scope | null> {
  if (!getCachedUserId()) await hydrateAuthCache();
  return currentScope();
}
