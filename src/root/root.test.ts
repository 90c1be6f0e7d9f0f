import type { Session } from '@supabase/supabase-js';
import { beforeEach, expect, test } from 'vitest';
import { clearAllAuthCaches, setCachedUserId } from '@/core/identity';
import { createRoot, navigatorKey, type Root } from './root';

type Change = Parameters<Root['set']>[0];
const session = { user: { id: 'olive' } } as Session;

beforeEach(() => {
  clearAllAuthCaches();
  setCachedUserId('olive');
});

const atHome: Change = { authGate: 'allowed', startRoute: 'Home', homeReachedBy: 'olive' };

test.each<[what: string, before: Change[], after: Change, isRebuilt: boolean]>([
  ['the session comes back after a start without a network', [atHome], { session }, false],
  [
    'a new owner who is done setting up gets a fresh token',
    [{ authGate: 'allowed', startRoute: 'Onboarding', session }, { homeReachedBy: 'olive' }],
    { startRoute: 'Home' },
    false,
  ],
  ['somebody is about to sign in', [{ authGate: 'signedOut' }], { session, role: 'operator' }, false],
  ['the start route is learned late', [{ authGate: 'allowed', session }], { startRoute: 'Onboarding' }, true],
  ['the owner adds the first crew member', [atHome, { session }], { hasOperators: true }, false],
  ['the owner is made a member of the crew', [atHome], { role: 'operator' }, true],
  ['a password has to be set', [atHome], { passwordChangePending: true }, true],
  [
    'somebody else has signed in',
    [atHome, { session }],
    { session: { user: { id: 'nora' } } as Session },
    true,
  ],
])('when %s, the screens are built anew: %#', (_what, before, after, isRebuilt) => {
  const root = createRoot();
  for (const change of before) root.set(change);
  const key = navigatorKey(root.get());
  root.set(after);
  expect(navigatorKey(root.get()) !== key).toBe(isRebuilt);
});
