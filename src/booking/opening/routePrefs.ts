/*
 * Puts the business's home point and route direction into a wizard's store. The promise itself is
 * kept per wizard, so callers that overlap, or come after a restart, share one read.
 */
import { fetchBusiness } from '@/core/business';
import { getCachedBusinessId } from '@/core/identity';
import type { MapPoint } from '@/scheduling/mapPoint';
import type { RouteDirection } from '@/scheduling/route';
import type { Wizard } from '../types';

export interface RoutePrefs {
  home?: MapPoint;
  direction: RouteDirection;
  /** False if the settings couldn't be read. */
  ok: boolean;
}

const reads = new WeakMap<Wizard, Promise<RoutePrefs>>();

/** Reads the settings once for each wizard, and again only after a failure. Never fails. */
export function loadRoutePrefs(w: Wizard): Promise<RoutePrefs> {
  const read =
    reads.get(w) ??
    fetchRoutePrefs().then((prefs) => {
      // Runs after `reads.set` below, because `then` callbacks are never synchronous. So a failed
      // read doesn't stay stored.
      if (!prefs.ok) reads.delete(w);
      w.store.set({ homePos: prefs.home, routeDirection: prefs.direction });
      return prefs;
    });
  reads.set(w, read);
  return read;
}

async function fetchRoutePrefs(): Promise<RoutePrefs> {
  const businessId = getCachedBusinessId();
  const row = businessId && (await fetchBusiness(businessId).catch(() => null));
  // With no business id or no row, the store still gets a direction, but no home.
  if (!row) return { direction: 'farthest', ok: false };
  const { home_lat: lat, home_lng: lng } = row;
  return {
    home: lat && lng !== null ? { lat, lng } : undefined,
    direction: row.optimize_direction === 'nearest' ? 'nearest' : 'farthest',
    ok: true,
  };
}
