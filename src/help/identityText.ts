import { getCachedBusinessId, getCachedUserId } from '@/core/identity';

/** The signed-in member and their business. What was loaded for one such pair is never shown to another. */
export const identityText = (): string => `${getCachedUserId() ?? ''}:${getCachedBusinessId() ?? ''}`;
