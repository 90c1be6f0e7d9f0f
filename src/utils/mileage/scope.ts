import { getCachedUserId, hydrateAuthCache } from '@/core/identity';
import { currentScope, type Scope } from '@/timer/store/lists';

export async function findScope(): Promise<Scope | null> {
  if (!getCachedUserId()) await hydrateAuthCache();
  return currentScope();
}
