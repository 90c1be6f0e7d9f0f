/*
 * One effect puts a zone in the cache before the screen is painted, and a second, slower one
 * writes the phone's zone to the backend for a business that has none. A successful write also
 * goes into the store's profile, so it comes back here as a new `tzid`.
 */
import { useEffect, useLayoutEffect, useRef } from 'react';
import { zoneOrNone } from '@/core/businessDay';
import { setCachedTzid } from '@/core/identity';
import { getDeviceTimezone } from '@/i18n/locale';
import type { BusinessProfile } from '@/app/firstRun/setupItems';
import type { DayStore } from './dayStore';
import { NO_ZONE, saveZoneIfNone } from './zoneData';

/** Sets the app's time zone to the business's. A business without one gets the phone's. */
export function useZoneSetup(store: DayStore, profile: BusinessProfile | null): void {
  const handledId = useRef<string>(undefined);
  const { id, tzid } = profile ?? {};

  useLayoutEffect(() => {
    if (id) setCachedTzid(zoneOrNone(tzid) ?? getDeviceTimezone());
  }, [id, tzid]);

  useEffect(() => {
    if (!id || id === handledId.current) return;
    checkTimezone(store, id, tzid).then(
      () => (handledId.current = id),
      () => {}, // the next start tries again
    );
  }, [store, id, tzid]);
}

async function checkTimezone(store: DayStore, id: string, known?: string | null): Promise<void> {
  const tzid = getDeviceTimezone();
  // `NO_ZONE` counts as none, yet a phone that is itself in "Etc/UTC" has nothing to write.
  if ((known && known !== NO_ZONE) || known === tzid) return;
  const isSaved = await saveZoneIfNone(id, tzid);
  // Read anew, as the store may hold another profile after the wait.
  const { profile } = store.get();
  if (isSaved && profile?.id === id) store.set({ profile: { ...profile, tzid } });
}
