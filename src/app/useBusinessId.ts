import { getCachedBusinessId, getCachedUserId } from '@/core/identity';

/** The business whose data a signed-in member sees. For another business, the screens are mounted anew. */
export const useBusinessId = (): string => getCachedBusinessId() ?? getCachedUserId() ?? '';
