import { getClient } from '@/core/backend/state';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { createSender, type Sender } from '@/core/offline/sender';
import type { ChangeAuthor } from './types';

export const signedInMember = (): ChangeAuthor => ({
  userId: getCachedUserId(),
  businessId: getCachedBusinessId(),
});

export const isStillSignedIn = ({ userId, businessId }: ChangeAuthor): boolean =>
  userId === getCachedUserId() && businessId === getCachedBusinessId();

/** Makes requests with this member's session. Throws an auth error when they are no longer signed in. */
export async function senderFor(member: ChangeAuthor): Promise<Sender> {
  const { userId, businessId } = member;
  const sender = userId && businessId && createSender(getClient(), userId, businessId);
  if (sender && (await sender.checkSignIn()) && isStillSignedIn(member)) return sender;
  throw new Error('Not authenticated');
}

/** The author of a queued change. It is sent only while this member is signed in. */
export const authoredBy = ({ userId, businessId }: ChangeAuthor) => ({
  userId: userId ?? undefined,
  businessId: businessId ?? undefined,
});

/** Call it when the change is made: by the time it is queued, somebody else may have signed in. */
export const signedInAuthor = () => authoredBy(signedInMember());
