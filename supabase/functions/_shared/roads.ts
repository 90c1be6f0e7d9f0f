import { setTimeout as sleep } from 'node:timers/promises';
import { z } from 'zod';
import type { Env } from './answer.ts';
import type { Server } from './clients.ts';
import { limit } from './limits.ts';
import type { Membership } from './staff.ts';

export interface Place {
  lat: number;
  lng: number;
}

/** A drive's two ends, each as "-27.46980,153.02510" */
export interface Leg {
  from_point: string;
  to_point: string;
}

export const PROVIDER = 'geoapify';
const LONGEST_MS = 18_000;
const KNOWN_FOR_DAYS = 90;
/**
 * The most requests for new roads that a business may make in a day. Even changing the order of a day's jobs can need
 * such a request.
 */
const RUNS_A_DAY = 2000;

const Answer = z.object({
  features: z.tuple([
    z.object({
      properties: z.object({ legs: z.array(z.object({ distance: z.number(), time: z.number() })) }),
      geometry: z.object({ coordinates: z.array(z.array(z.tuple([z.number(), z.number()]))) }),
    }),
  ]),
});

/** `metres` is null if no road is found. */
interface Road {
  metres: number | null;
  line: Place[];
  fetched_at: string | null;
}

/** The road from each point to the next. Null for a project without a provider of roads. */
export async function roadsAlong(
  points: readonly Place[],
  { business_id }: Membership,
  server: Server,
  env: Env,
): Promise<Road[] | null> {
  if (!env('ROADS_URL')) return null;
  const names = points.map(pointKeyOf);
  const legs = names.slice(1).map((to_point, index): Leg => ({ from_point: names[index]!, to_point }));
  const roads = await knownRoads(business_id, names, server);
  const missing = legs.filter((leg) => leg.from_point !== leg.to_point && !roads.has(keyOf(leg)));

  const wanted = [...new Map(missing.map((leg) => [keyOf(leg), leg])).values()];
  if (wanted.length) {
    await limit(server, { kind: 'road_run', subject: business_id, most: RUNS_A_DAY, minutes: 24 * 60 });
    // One request asks for all missing legs. Where two of them don't meet, an extra leg joins them.
    const stops = wanted
      .flatMap(({ from_point, to_point }) => [from_point, to_point])
      .filter((stop, index, all) => stop !== all[index - 1]);
    for (const road of await askProvider(stops, env, AbortSignal.timeout(LONGEST_MS)))
      roads.set(keyOf(road), road);
    const found = wanted.flatMap((leg) => roads.get(keyOf(leg)) ?? []);
    await server
      .from('road_legs')
      .upsert(found.map((road) => ({ business_id, ...road })))
      .throwOnError();
  }
  return legs.map(
    (leg) =>
      roads.get(keyOf(leg)) ?? {
        metres: leg.from_point === leg.to_point ? 0 : null,
        line: [],
        fetched_at: null,
      },
  );
}

async function knownRoads(business_id: string, names: string[], server: Server): Promise<Map<string, Road>> {
  const { data } = await server
    .from('road_legs')
    .select('from_point, to_point, metres, line, fetched_at')
    .match({ business_id, provider: PROVIDER })
    .in('from_point', names)
    .in('to_point', names)
    .not('line', 'is', null)
    .gte('fetched_at', knownSince())
    .throwOnError();
  return new Map(data.map((road) => [keyOf(road), road]));
}

/** One request takes 1000 stops, far more than a day's route has. */
async function askProvider(stops: string[], env: Env, signal: AbortSignal): Promise<(Leg & Road)[]> {
  const query = new URLSearchParams({
    waypoints: stops.join('|'),
    mode: 'drive',
    apiKey: env('ROADS_KEY') ?? '',
  });
  const response = await askPatiently(`${env('ROADS_URL')}/v1/routing?${query}`, { signal });
  // One of the roads doesn't exist. Split the request to find the others.
  if (response.status === 400) {
    if (stops.length === 2) return [];
    const middle = Math.floor(stops.length / 2);
    const before = await askProvider(stops.slice(0, middle + 1), env, signal);
    return [...before, ...(await askProvider(stops.slice(middle), env, signal))];
  }
  if (!response.ok) throw new Error(`The provider of roads answered ${response.status}`);

  const { properties, geometry } = Answer.parse(await response.json()).features[0];
  return properties.legs.flatMap(({ distance, time }, index) => {
    const leg: Leg = { from_point: stops[index]!, to_point: stops[index + 1]! };
    if (!isPlausible(leg, distance)) return [];
    return {
      ...leg,
      provider: PROVIDER,
      metres: Math.round(distance),
      seconds: Math.round(time),
      line: geometry.coordinates[index]!.map(([lng, lat]): Place => ({ lat, lng })),
      fetched_at: new Date().toISOString(),
    };
  });
}

/** About 500 m */
const NEAR_DEGREES = 0.005;

/**
 * Whether a distance can be true. A wrong one would be kept for months, and go into the mileage log. Only points near
 * each other can be 0 m apart.
 */
export function isPlausible({ from_point, to_point }: Leg, metres: number): boolean {
  const to = to_point.split(',').map(Number);
  const isNear = from_point
    .split(',')
    .every((degrees, axis) => Math.abs(Number(degrees) - to[axis]!) < NEAR_DEGREES);
  return metres > 0 || (metres === 0 && isNear);
}

/**
 * Repeats a request while the provider has too many, until `signal` aborts. The provider's free plan takes five
 * requests a second. Random pauses keep the repeats apart.
 */
export async function askPatiently(
  url: string,
  question: RequestInit & { signal: AbortSignal },
): Promise<Response> {
  for (;;) {
    const response = await fetch(url, question);
    if (response.status !== 429) return response;
    await response.body?.cancel();
    await sleep(500 + 1000 * Math.random(), undefined, { signal: question.signal }).catch(() => {});
    if (question.signal.aborted) return response;
  }
}

export const pointKeyOf = ({ lat, lng }: Place): string => `${lat.toFixed(5)},${lng.toFixed(5)}`;
export const keyOf = ({ from_point, to_point }: Leg): string => `${from_point} ${to_point}`;

/** Older roads are looked up anew. */
export const knownSince = (): string => new Date(Date.now() - KNOWN_FOR_DAYS * 86_400_000).toISOString();
