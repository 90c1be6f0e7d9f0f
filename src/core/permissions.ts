import { useSyncExternalStore } from 'react';
import { getClient } from './backend/state';
import {
  getCachedBusinessId,
  getCachedMemberPermissions,
  getCachedRole,
  getCachedUserId,
  getMemberPermissionRevision,
  type MemberPermissions,
  setCachedMemberPermissions,
  subscribeMemberPermissions,
} from './identity';
import { type DataError, dataOf } from './net';

// What a member of the office may see: the crew's pay, and the business's finances. Owners see both, the
// crew neither.

export const PERMISSION_PRESETS = {
  fullAdmin: { canSeePay: true, canSeeFinances: true },
  frontDesk: { canSeePay: false, canSeeFinances: false },
};

const mayAsOffice = (right: keyof MemberPermissions): boolean => {
  const role = getCachedRole();
  if (role === 'operator') return false;
  return role !== 'office' || getCachedMemberPermissions()[right] !== false;
};

export const canSeePay = () => mayAsOffice('canSeePay');
export const canSeeFinances = () => mayAsOffice('canSeeFinances');

export function useOfficePermissions(): { seePay: boolean; seeFinances: boolean } {
  useSyncExternalStore(subscribeMemberPermissions, getMemberPermissionRevision);
  return { seePay: canSeePay(), seeFinances: canSeeFinances() };
}

/** A shift's margin reveals both the business's income and the crew's pay. */
export const canShowShiftMargin = (seesPay: boolean, seesFinances: boolean): boolean =>
  seesPay && seesFinances;

const UNKNOWN: MemberPermissions = { canSeePay: null, canSeeFinances: null };
const NONE: MemberPermissions = { canSeePay: false, canSeeFinances: false };

/**
 * Reads the rights of an office member. When that fails, they stay as they are, and it returns false. Returns null if the
 * member was deactivated or deleted.
 */
export async function loadMemberPermissions(
  userId: string,
  businessId: string,
  role: string | null,
): Promise<boolean | null> {
  if (role !== 'office') {
    setCachedMemberPermissions(UNKNOWN);
    return true;
  }
  const rights = await fetchRights(userId, businessId).catch((error) =>
    isMissingPermissionColumns(error) ? UNKNOWN : undefined,
  );
  // Somebody else may have signed in meanwhile.
  const isStillTheirs = getCachedUserId() === userId && getCachedBusinessId() === businessId;
  if (rights === undefined || !isStillTheirs) return false;
  setCachedMemberPermissions(rights ?? NONE);
  return rights && true;
}

async function fetchRights(userId: string, businessId: string): Promise<MemberPermissions | null> {
  const row = await dataOf(
    getClient()
      .from('business_members')
      .select('can_see_pay, can_see_finances')
      .eq('user_id', userId)
      .eq('business_id', businessId)
      .eq('is_active', true)
      .order('created_at')
      .limit(1)
      .maybeSingle(),
    8000,
  );
  return row && { canSeePay: row.can_see_pay, canSeeFinances: row.can_see_finances };
}

/** Whether the call failed because the database has no columns for the two rights yet. */
export function isMissingPermissionColumns(error: unknown): boolean {
  if (!error) return false;
  const { code, message = '' } = error as Partial<DataError>;
  if (code === '42703' || code === 'PGRST204') return true;
  return /can_see_pay|can_see_finances/i.test(message) && /does not exist|could not find/i.test(message);
}

type Saved = { ok: true } | { ok: false; reason: 'unavailable' | 'not_allowed' | 'failed' };

export async function setMemberPermissions(
  memberRowId: string,
  { canSeePay, canSeeFinances }: MemberPermissions,
): Promise<Saved> {
  try {
    const changed = await dataOf(
      getClient()
        .from('business_members')
        .update({ can_see_pay: canSeePay, can_see_finances: canSeeFinances })
        .eq('id', memberRowId)
        .select('id'),
    );
    // Row security answers a refused update with success and no rows.
    return changed.length ? { ok: true } : { ok: false, reason: 'not_allowed' };
  } catch (error) {
    if (isMissingPermissionColumns(error)) return { ok: false, reason: 'unavailable' };
    return { ok: false, reason: (error as DataError).code === '42501' ? 'not_allowed' : 'failed' };
  }
}
