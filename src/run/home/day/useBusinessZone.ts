import { useEffect, useLayoutEffect, useRef } from 'react';
import { getClient } from '@/core/backend/state';
import { setCachedTzid } from '@/core/identity';
import { dataOf } from '@/core/net';
import { getDeviceTimezone } from '@/i18n/locale';
import type { BusinessProfile } from '@/onboarding/setupItems';
import type { DayStore } from './dayStore';

const WRITE_MS = 8000;
const NO_ZONE = 'Etc/UTC';

/** Tells the rest of the app the business's zone. A business that has none gets the phone's. */
export function useBusinessZone(store: DayStore, profile: BusinessProfile | null): void {
  const handledId = useRef<string>(undefined);
  const { id, tzid } = profile ?? {};

  useLayoutEffect(() => {
    if (id) setCachedTzid(tzid || getDeviceTimezone());
  }, [id, tzid]);

  useEffect(() => {
    if (!id || id === handledId.current) return;
    checkTimezone(store, id, tzid).then(
      () => (handledId.current = id),
      () => {}, // the profile's next change tries again
    );
  }, [store, id, tzid]);
}

async function checkTimezone(store: DayStore, id: string, known?: string | null): Promise<void> {
  const tzid = getDeviceTimezone();
  if ((known && known !== NO_ZONE) || known === tzid) return;
  // The profile may be the phone's old copy, and the business have a zone by now.
  const update = getClient()
    .from('profiles')
    .update({ tzid })
    .eq('id', id)
    .or(`tzid.is.null,tzid.eq."",tzid.eq.${NO_ZONE}`)
    .select('id');
  const changed = await dataOf(update, WRITE_MS);
  const { profile } = store.get();
  if (changed.length && profile?.id === id) store.set({ profile: { ...profile, tzid } });
}
