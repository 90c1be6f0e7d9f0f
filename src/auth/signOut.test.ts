import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { startSession } from '../../local/auth/sessions.ts';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { adoptRegionalSession } from '@/core/backend/client';
import { getBundledRegionConfig, getClient, getRegionalUrl, sessionKeyOf } from '@/core/backend/state';
import { setCachedUserId } from '@/core/identity';
import { pause } from '@/core/net';
import { storage } from '@/platform/storage';
import { signOutByHand } from './signOut';

const backend = freshBackend();
const REFRESH = { path: '/auth/v1/token' };

async function expireSession() {
  const key = sessionKeyOf(getRegionalUrl());
  const session = JSON.parse((await storage.get(key))!);
  await storage.set(key, JSON.stringify({ ...session, expires_at: 1 }));
}

test('a sign-out that a weak signal holds up does not end the next sign-in', async () => {
  await signInApp(backend, 'owner');
  setCachedUserId(people.owner.id);
  await expireSession();
  const held = backend.faults.next(REFRESH, 'late-answer');
  await signOutByHand('test');

  const session = await startSession(backend.regions.AU, people.crew.id);
  await adoptRegionalSession(getBundledRegionConfig('AU')!, session);
  const heard = vi.fn();
  getClient().auth.onAuthStateChange(heard);
  held.release();
  await vi.waitFor(() => expect(backend.faults.requests(REFRESH)[0]!.status).toBe(200));
  await pause(500);
  const { data } = await getClient().auth.refreshSession();
  expect(data.user?.id).toBe(people.crew.id);
  expect(heard.mock.calls.map(([event]) => event)).not.toContain('SIGNED_OUT');
});

test('who signs in again before the backend has heard of their sign-out stays signed in', async () => {
  await signInApp(backend, 'owner');
  setCachedUserId(people.owner.id);
  const LOGOUT = { path: '/auth/v1/logout' };
  const held = backend.faults.next(LOGOUT, 'late-answer');
  const signingOut = signOutByHand('test');
  await vi.waitFor(() => expect(backend.faults.requests(LOGOUT)).toHaveLength(1));

  const session = await startSession(backend.regions.AU, people.owner.id);
  await adoptRegionalSession(getBundledRegionConfig('AU')!, session);
  await signingOut;
  held.release();
  expect((await getClient().auth.getSession()).data.session?.user.id).toBe(people.owner.id);
});
