import type { PostgrestSingleResponse } from '@supabase/supabase-js';
import {
  getClient,
  getClientRegion,
  getClientRevision,
  type Region,
  type BackendClient,
} from '@/core/backend/state';
import { isMissingRelationError } from '@/core/dbErrors';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { createSender } from '@/core/offline/sender';
import { getUserSafe } from '@/core/session';
import { exclusively } from '@/platform/lock';

// Hours belong to the member who is signed in. On a weak signal an answer may come after another member has signed in
// on the same phone, so the member is checked after each wait.

const CALL_MS = 12_000;
export const TABLE_MS = 8000;

export interface HoursIdentity {
  userId: string;
  /** The owner's user id. */
  businessId: string;
  region: Region;
}

/** The signed-in member. `revision` grows with each sign-in. */
export interface HoursScope extends HoursIdentity {
  revision: number;
  /** Part of the storage keys of this member's data. */
  key: string;
}

export function currentHoursIdentity(): HoursIdentity | null {
  const [userId, businessId, region] = [getCachedUserId(), getCachedBusinessId(), getClientRegion()];
  return userId && businessId && region ? { userId, businessId, region } : null;
}

/** Throws when nobody is signed in. */
export function scope(): HoursScope {
  const identity = currentHoursIdentity();
  if (!identity) throw new Error('time_account_changed');
  const { region, businessId, userId } = identity;
  return { ...identity, revision: getClientRevision(), key: `${region}:${businessId}:${userId}` };
}

export function assertCurrent({ key, revision }: HoursScope): void {
  const present = scope();
  if (present.key !== key || present.revision !== revision) throw new Error('time_account_changed');
}

export const isOwner = ({ userId, businessId }: HoursIdentity): boolean => userId === businessId;

export function requireOwner(member: HoursScope): void {
  if (!isOwner(member)) throw new Error('time_not_allowed');
}

/** Throws unless the member is signed in and still works for the business. */
export async function authorize(member: HoursScope, { ownerOnly = false } = {}): Promise<void> {
  const { data, error } = await getUserSafe();
  assertCurrent(member);
  if (error) throw error;
  if (data.user.id !== member.userId) throw new Error('time_account_changed');
  if (ownerOnly) requireOwner(member);
  if (isOwner(member)) return;

  const membership = await askAsMember(
    member,
    (client) =>
      client
        .from('business_members')
        .select('user_id, role, is_active')
        .match({ business_id: member.businessId, user_id: member.userId, is_active: true })
        .maybeSingle(),
    TABLE_MS,
  );
  if (!membership) throw new Error('time_not_allowed');
}

/** The data of a call that is made as this member. Throws if somebody else signs in before the answer. */
export async function askAsMember<Data>(
  member: HoursScope,
  call: (client: BackendClient) => PromiseLike<PostgrestSingleResponse<Data>>,
  ms = CALL_MS,
): Promise<Data> {
  const sender = createSender(getClient(), member.userId, member.businessId);
  const isSignedIn = await sender.checkSignIn();
  assertCurrent(member);
  if (!isSignedIn) throw new Error('time_account_changed');
  try {
    return await withTimeout(sender.ask(call(sender.client)), ms);
  } catch (failure) {
    throw isMissingRelationError(failure) ? new Error('hours_backend_unavailable') : failure;
  } finally {
    assertCurrent(member);
  }
}

/** Holds a lock while stored data is read and written again. Don't call it within a task: that waits for ever. */
export const locked = <Result>(task: () => Promise<Result>): Promise<Result> => exclusively('hours', task);
