import type { WorkloadEntry } from '@/scheduling/runWorkload';

// Runs for tests, along a road that leads north from home.

export const home = { lat: -27, lng: 153 };

export const kmNorth = (km: number) => ({ lat: home.lat + km / 111.195, lng: home.lng });

let made = 0;

/** Visits of half an hour, in this order. */
export const aRun = (...stops: Partial<WorkloadEntry>[]): WorkloadEntry[] =>
  stops.map((stop, index) => ({
    id: `stop-${++made}`,
    ...kmNorth(4 * (index + 1)),
    duration_minutes: 30,
    sort_order: index + 1,
    ...stop,
  }));
