import { getCachedUserId, hydrateAuthCache } from '@/core/identity';
import { currentScope, type Scope } from '@/timer/store/lists';

/** The signed-in member. Loads the stored sign-in first if it isn't in memory yet. */
export async function findScope(): Promise<Scope | null> {
  if (!getCachedUserId()) await hydrateAuthCache();
  return currentScope();
}
