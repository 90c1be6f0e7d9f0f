import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

const WRITE_MS = 8000;

export const NO_ZONE = 'Etc/UTC';

/** False when the business has a zone by now: the profile that the phone holds may be an old copy. */
export async function saveZoneIfNone(businessId: string, tzid: string): Promise<boolean> {
  const update = getClient()
    .from('profiles')
    .update({ tzid })
    .eq('id', businessId)
    .or(`tzid.is.null,tzid.eq."",tzid.eq.${NO_ZONE}`)
    .select('id');
  return (await dataOf(update, WRITE_MS)).length > 0;
}
