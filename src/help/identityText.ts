import { getCachedBusinessId, getCachedUserId } from '@/core/identity';

/** Whose help it is: a member, in one business. What is loaded for one is never shown to another. */
export const identityText = (): string => `${getCachedUserId() ?? ''}:${getCachedBusinessId() ?? ''}`;
