import type { MaybePlaced } from './travel';
import { getCachedWeights } from './weights';

// Work that lies close together: what nearness is worth, and which jobs form a group. The app calls its way of placing
// jobs "Orvane".

/** What the day's nearest job adds to a score. It is never above 0, as lower scores are better. */
export function calculateOrvaneBonus(km: number): number {
  const { gr, gb } = getCachedWeights();
  return km >= gr ? 0 : gb * (1 - km / gr);
}

/** Km. A day may run over by `getOrvaneOverflowMins` for a job that is closer than this to another job of the day. */
export const getOrvaneTightRadius = (): number => getCachedWeights().gt;
export const getOrvaneMediumRadius = (): number => getCachedWeights().gm;
/** Km within which nearness is worth a bonus */
export const getOrvaneMaxRadius = (): number => getCachedWeights().gr;
export const getOrvaneMaxBonus = (): number => getCachedWeights().gb;
export const getOrvaneOverflowMins = (): number => getCachedWeights().go;

const UNKNOWN = 'UNKNOWN_CLUSTER';
const SUBURB = /,?\s*([a-z][a-z\s]*?)\s+(?:QLD|NSW|VIC|ACT|TAS|SA|WA|NT)\s*\d{4}/i;

interface ClusterJob extends MaybePlaced {
  address_text?: string | null;
}

/** Reads Australian addresses, such as "12 Smith St, Paddington QLD 4064". */
const extractSuburb = (address?: string | null): string | null => SUBURB.exec(address ?? '')?.[1] ?? null;

/** The suburb, or a map square of about a kilometre. */
export function getJobCluster({ address_text, lat, lng }: ClusterJob): string {
  const suburb = extractSuburb(address_text);
  if (suburb) return `SUBURB:${suburb.toUpperCase()}`;
  return hasNumbers({ lat, lng }) ? `GRID:${lat!.toFixed(2)}_${lng!.toFixed(2)}` : UNKNOWN;
}

/** How often a run enters a cluster; coming back to one counts again. */
export function countClusterSegments(jobs: readonly ClusterJob[]): number {
  const clusters = jobs.map(getJobCluster).filter((cluster) => cluster !== UNKNOWN);
  const entered = clusters.filter((cluster, index) => cluster !== clusters[index - 1]);
  return entered.length || Math.min(jobs.length, 1);
}

/** How many changes of cluster the job adds between its neighbours. */
export function clusterSegmentDelta(
  job: ClusterJob,
  prev?: ClusterJob | null,
  next?: ClusterJob | null,
): number {
  const [own, before, after] = [job, prev, next].map((place) => (place ? getJobCluster(place) : UNKNOWN));
  if (own === UNKNOWN) return 0;
  const isChange = (a?: string, b?: string) => Number(a !== UNKNOWN && b !== UNKNOWN && a !== b);
  return isChange(before, own) + isChange(own, after) - isChange(before, after);
}

export interface DayCentroid {
  lat: number;
  lng: number;
  /** How many jobs have a location */
  count: number;
}

export function calculateDayCentroid(jobs: readonly MaybePlaced[]): DayCentroid | null {
  const placed = jobs.filter(hasNumbers);
  const count = placed.length;
  const mean = (axis: 'lat' | 'lng') => placed.reduce((sum, job) => sum + job[axis], 0) / count;
  return count ? { lat: mean('lat'), lng: mean('lng'), count } : null;
}

const hasNumbers = (place: MaybePlaced): place is { lat: number; lng: number } =>
  Number.isFinite(place.lat) && Number.isFinite(place.lng);
