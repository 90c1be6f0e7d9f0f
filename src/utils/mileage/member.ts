import { getCachedBusinessId, getCachedRole, getCachedUserId, isOwnerOrOffice } from '@/core/identity';
import type { MileageContext } from './records';

/** The time limit of most requests of the mileage log */
export const CALL_MS = 12_000;

export function roleNow(): MileageContext['role'] {
  const role = getCachedRole();
  if (role === 'office') return 'office';
  return role === 'admin' || (!role && isOwnerOrOffice()) ? 'owner' : 'crew';
}

export function signedInIds(): Pick<MileageContext, 'businessId' | 'userId'> {
  const userId = getCachedUserId();
  if (!userId) throw new Error('mileage_no_session');
  return { businessId: getCachedBusinessId() ?? userId, userId };
}

/** Whether the member keeps the business's log. Crew only see what they drove. */
export const canManageMileage = ({ role }: Pick<MileageContext, 'role'>): boolean => role !== 'crew';

/** Throws unless the member keeps the log and the input is valid. The screens check both first. */
export function requireManager(ctx: MileageContext, isValid = true): void {
  if (!canManageMileage(ctx) || !isValid) throw new Error('mileage_invalid');
}
