import { setTimeout as sleep } from 'node:timers/promises';
import type { SupabaseClient } from '@supabase/supabase-js';
import { z } from 'zod';
import type { Env } from './answer.ts';
import { limit } from './limits.ts';
import type { Membership } from './staff.ts';

export interface Place {
  lat: number;
  lng: number;
}

/** Its ends, each as "-27.46980,153.02510" */
export interface Leg {
  from_point: string;
  to_point: string;
}

export const PROVIDER = 'geoapify';
/** Its smaller plans take five requests a second, and turn away what comes sooner. */
const AT_ONCE = 5;
const MOST_TRIES = 4;
const KNOWN_FOR_DAYS = 90;
/** For so many runs a day one business has new roads looked up. Each change of a run's order is one. */
const RUNS_A_DAY = 2000;

const Answer = z.object({
  features: z.tuple([
    z.object({
      properties: z.object({ distance: z.number(), time: z.number() }),
      geometry: z.object({ coordinates: z.tuple([z.array(z.tuple([z.number(), z.number()]))]) }),
    }),
  ]),
});

/** Without metres there is no road. */
interface Road {
  metres: number | null;
  line: Place[];
  fetched_at: string | null;
}

/** The road from each point to the next. Null for a project without a provider of roads. */
export async function roadsAlong(
  points: readonly Place[],
  { business_id }: Membership,
  server: SupabaseClient,
  env: Env,
): Promise<Road[] | null> {
  if (!env('ROADS_URL')) return null;
  const names = points.map(nameOf);
  const legs = names.slice(1).map((to_point, index): Leg => ({ from_point: names[index]!, to_point }));
  const roads = await knownRoads(business_id, names, server);
  const missing = legs.filter((leg) => leg.from_point !== leg.to_point && !roads.has(keyOf(leg)));

  const wanted = [...new Map(missing.map((leg) => [keyOf(leg), leg])).values()];
  if (wanted.length)
    await limit(server, { kind: 'road_run', subject: business_id, most: RUNS_A_DAY, minutes: 24 * 60 });
  await lookUp(
    wanted,
    (leg) => askProvider(leg, env),
    async (found) => {
      await server
        .from('road_legs')
        .upsert(found.map((road) => ({ business_id, ...road })))
        .throwOnError();
      for (const road of found) roads.set(keyOf(road), road);
    },
  );
  return legs.map(
    (leg) =>
      roads.get(keyOf(leg)) ?? {
        metres: leg.from_point === leg.to_point ? 0 : null,
        line: [],
        fetched_at: null,
      },
  );
}

/** Asks a few questions at a time. If one fails, the answers to the others are kept before this throws. */
export async function lookUp<Question, Found>(
  questions: readonly Question[],
  ask: (question: Question) => Promise<Found[]>,
  keep: (found: Found[]) => Promise<void>,
): Promise<void> {
  for (let asked = 0; asked < questions.length; asked += AT_ONCE) {
    const answers = await Promise.allSettled(questions.slice(asked, asked + AT_ONCE).map(ask));
    await keep(answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : [])));
    const failed = answers.find((answer) => answer.status === 'rejected');
    if (failed) throw failed.reason;
  }
}

async function knownRoads(
  business_id: string,
  names: string[],
  server: SupabaseClient,
): Promise<Map<string, Road>> {
  const { data } = await server
    .from('road_legs')
    .select('from_point, to_point, metres, line, fetched_at')
    .match({ business_id, provider: PROVIDER })
    .in('from_point', names)
    .in('to_point', names)
    .not('line', 'is', null)
    .gte('fetched_at', knownSince())
    .throwOnError();
  return new Map((data as (Leg & Road)[]).map((road) => [keyOf(road), road]));
}

async function askProvider(leg: Leg, env: Env) {
  const waypoints = `${leg.from_point}|${leg.to_point}`;
  const query = new URLSearchParams({ waypoints, mode: 'drive', apiKey: env('ROADS_KEY') ?? '' });
  const response = await askPatiently(`${env('ROADS_URL')}/v1/routing?${query}`);
  // So it says that no road leads there.
  if (response.status === 400) return [];
  if (!response.ok) throw new Error(`The provider of roads answered ${response.status}`);

  const { properties, geometry } = Answer.parse(await response.json()).features[0];
  if (!isPlausible(leg, properties.distance)) return [];
  return [
    {
      ...leg,
      provider: PROVIDER,
      metres: Math.round(properties.distance),
      seconds: Math.round(properties.time),
      line: geometry.coordinates[0].map(([lng, lat]): Place => ({ lat, lng })),
      fetched_at: new Date().toISOString(),
    },
  ];
}

/** About 500 m */
const NEAR_DEGREES = 0.005;

/** A faulty answer would be kept for months, and go into the mileage log. Only neighbours can have no road between them. */
export function isPlausible({ from_point, to_point }: Leg, metres: number): boolean {
  const to = to_point.split(',').map(Number);
  const isNear = from_point
    .split(',')
    .every((degrees, axis) => Math.abs(Number(degrees) - to[axis]!) < NEAR_DEGREES);
  return metres > 0 || (metres === 0 && isNear);
}

export async function askPatiently(url: string, question: RequestInit = {}): Promise<Response> {
  for (let tries = 1; ; tries += 1) {
    const response = await fetch(url, { ...question, signal: AbortSignal.timeout(10_000) });
    if (response.status !== 429 || tries === MOST_TRIES) return response;
    await response.body?.cancel();
    await sleep(1000);
  }
}

export const nameOf = ({ lat, lng }: Place): string => `${lat.toFixed(5)},${lng.toFixed(5)}`;
export const keyOf = ({ from_point, to_point }: Leg): string => `${from_point} ${to_point}`;

/** Roads that were looked up before then are looked up anew. */
export const knownSince = (): string => new Date(Date.now() - KNOWN_FOR_DAYS * 86_400_000).toISOString();
