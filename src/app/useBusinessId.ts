import { getCachedBusinessId, getCachedUserId } from '@/core/identity';

/** The business whose data a signed-in member sees. Another one begins with new screens. */
export const useBusinessId = (): string => getCachedBusinessId() ?? getCachedUserId() ?? '';
