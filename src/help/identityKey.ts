import { getCachedBusinessId, getCachedUserId } from '@/core/identity';

/** The signed-in member and their business. Data that was loaded for one key is never shown under another. */
export const identityKey = (): string => `${getCachedUserId() ?? ''}:${getCachedBusinessId() ?? ''}`;
