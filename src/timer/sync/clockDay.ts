import { getIsoDateInTz, isKnownZone, resolveBusinessTz, toDateKey, zoneOrNone } from '@/core/businessDay';
import { getCachedBusinessId, getCachedUserId, onAuthCachesCleared, setCachedTzid } from '@/core/identity';

// A shift belongs to one day of the business, wherever the phone is.

/** The time zone in the business's profile. It counts only while the same member is signed in. */
let noted: { owner: string; zone: string } | null = null;
onAuthCachesCleared(() => (noted = null));

const currentOwner = (): string | null => {
  const userId = getCachedUserId();
  return userId && `${userId}|${getCachedBusinessId() ?? userId}`;
};

export function noteBusinessProfileTz(profileZone?: string | null): void {
  const [owner, zone] = [currentOwner(), zoneOrNone(profileZone)];
  noted = owner && zone ? { owner, zone } : null;
  if (noted) setCachedTzid(noted.zone);
}

export const resolveClockTz = (zone?: string | null): string =>
  zoneOrNone(zone) ?? (noted?.owner === currentOwner() ? noted?.zone : undefined) ?? resolveBusinessTz();

/** The day on which `instant` falls for the business. */
export function clockDayKey(instant: Date | string, zone?: string | null): string {
  const [at, clockZone] = [new Date(instant), resolveClockTz(zone)];
  return isKnownZone(clockZone) ? getIsoDateInTz(clockZone, at) : toDateKey(at);
}
