import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

const WRITE_MS = 8000;

export const NO_ZONE = 'Etc/UTC';

export const saveZone = (businessId: string, tzid: string) =>
  dataOf(getClient().from('profiles').update({ tzid }).eq('id', businessId).select('id').single(), WRITE_MS);

/** Returns false if the business has a zone by now: the phone's profile may be an old copy. */
export async function saveZoneIfNone(businessId: string, tzid: string): Promise<boolean> {
  const save = () => getClient().from('profiles').update({ tzid }).eq('id', businessId);
  // Two updates instead of one with `or`: before version 14.4, PostgREST checks an `or` again after the update. The
  // changed row no longer matches then, and wouldn't be returned.
  const changed = await Promise.all([
    dataOf(save().is('tzid', null).select('id'), WRITE_MS),
    dataOf(save().in('tzid', ['', NO_ZONE]).select('id'), WRITE_MS),
  ]);
  return changed.flat().length > 0;
}
