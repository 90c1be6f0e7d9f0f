import { getClient } from '@/core/backend/state';
import { isMissingRelationError } from '@/core/dbErrors';
import { getCachedBusinessId, getCachedCountry, isOwner } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { dataOf, isDuplicateKey } from '@/core/net';
import { storage } from '@/platform/storage';

const READ_MS = 8000;
const WRITE_MS = 10_000;

const keyOf = (businessId: string) => `sms_interest_v1:${businessId}`;

const isMarked = async (businessId: string): Promise<boolean> =>
  !!(await storage.get(keyOf(businessId)).catch(() => null));

/** Stored on the phone, so that the backend isn't asked again. */
const mark = (businessId: string): Promise<void> => storage.set(keyOf(businessId), '1').catch(() => {});

/** Whether the business has asked to be told when texting opens. */
export async function hasSmsInterest(): Promise<boolean> {
  const businessId = getCachedBusinessId();
  if (!businessId) return false;
  if (await isMarked(businessId)) return true;
  try {
    const rows = getClient().from('sms_interest').select('user_id').eq('user_id', businessId);
    if (!(await dataOf(rows.maybeSingle(), READ_MS))) return false;
  } catch {
    return false; // the owner may ask a second time
  }
  await mark(businessId);
  return true;
}

/** Records that the owner wants to be told when texting opens. Returns false if they should try again. */
export async function recordSmsInterest(): Promise<boolean> {
  const [businessId, country] = [getCachedBusinessId(), getCachedCountry()];
  if (!businessId || !isOwner()) return false;
  if (await isMarked(businessId)) return true;
  try {
    await dataOf(getClient().from('sms_interest').insert({ user_id: businessId, country }), WRITE_MS);
  } catch (error) {
    // Two errors count as success, as a retry wouldn't help: the business has asked before, or the backend has no table
    // for it.
    if (!isDuplicateKey(error) && !isMissingRelationError(error)) return false;
  }
  logger.logEvent('sms_interest', { country });
  await mark(businessId);
  return true;
}
