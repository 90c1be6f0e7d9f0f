/*
 * Answers questions about driving, either for a route through stops or for a matrix of sources and
 * targets, by arithmetic alone and without a map. `roadService` checks the limit, then hands the
 * question to `route` or `matrix`, and both get distance and time from `drive`. Waypoints come
 * with the latitude first, but `drive`, the matrix and the drawn line put the longitude first.
 */
import { z } from 'zod';
import type { Service } from '../region.ts';

const METRES_A_DEGREE = 111_195;
const METRES_A_SECOND = 11;
const CORNERS = 2;
const MOST_DRIVES = 1000;
const MOST_STOPS = 1000;
const QUESTIONS_A_SECOND = 5;

const Location = z.object({ location: z.tuple([z.number(), z.number()]) });
const MatrixQuestion = z.object({
  mode: z.literal('drive'),
  sources: z.array(Location).min(1),
  targets: z.array(Location).min(1),
});

/** Roads never run diagonally, so that routes have corners. Each key has its own limit of questions. */
export function roadService(): Service {
  let taken: number[] = [];
  return async (request) => {
    const now = performance.now();
    // A question counts for 1000 ms. A refused one isn't added, so retries don't prolong the wait,
    // but one that ends in 400 or 404 counts.
    taken = taken.filter((at) => at > now - 1000);
    if (taken.length >= QUESTIONS_A_SECOND) return refuse(429, 'Quota exceeded');
    taken.push(now);

    const { pathname, searchParams } = new URL(request.url);
    if (pathname === '/roads/v1/routematrix') return matrix(await request.json());
    if (pathname === '/roads/v1/routing') return route(searchParams);
    return refuse(404, 'Not Found');
  };
}

function route(query: URLSearchParams): Response {
  const stops = (query.get('waypoints') ?? '')
    .split('|')
    .map((stop) => stop.split(',').map(Number) as [number, number]);
  // Comparisons with NaN are false, so a word in place of a number or a missing longitude fails
  // here.
  const areSound = stops.every(([lat, lng]) => Math.abs(lat) <= 90 && Math.abs(lng) <= 180);
  if (stops.length < 2 || stops.length > MOST_STOPS || !areSound)
    return refuse(400, '"waypoints" must be "lat,lon|lat,lon"');
  if (query.get('mode') !== 'drive') return refuse(400, '"mode" must be "drive"');

  const ends = stops.slice(1).map((to, index) => [stops[index]!, to] as const);
  const legs = ends.map(([[lat, lng], [toLat, toLng]]) => drive([lng, lat], [toLng, toLat]));
  return Response.json({
    type: 'FeatureCollection',
    features: [
      {
        type: 'Feature',
        properties: { mode: 'drive', units: 'metric', legs },
        geometry: { type: 'MultiLineString', coordinates: ends.map(lineOf) },
      },
    ],
  });
}

/**
 * Goes east or west first, then north or south, in `CORNERS` equal steps. With 2, the five points
 * lie at 0, 1/2, 1/2, 1, 1 of the way in longitude and at 0, 0, 1/2, 1/2, 1 in latitude.
 */
const lineOf = ([[lat, lng], [toLat, toLng]]: readonly [[number, number], [number, number]]) =>
  Array.from({ length: 2 * CORNERS + 1 }, (_, corner) => [
    rounded(lng + ((toLng - lng) * Math.ceil(corner / 2)) / CORNERS),
    rounded(lat + ((toLat - lat) * Math.floor(corner / 2)) / CORNERS),
  ]);

function matrix(body: unknown): Response {
  const { success, data } = MatrixQuestion.safeParse(body);
  if (!success) return refuse(400, '"sources" and "targets" must be lists of locations');
  const { sources, targets } = data;
  if (sources.length * targets.length > MOST_DRIVES) return refuse(400, 'Too many sources and targets');
  return Response.json({
    sources,
    targets,
    sources_to_targets: sources.map((source, source_index) =>
      targets.map((target, target_index) => ({
        ...drive(source.location, target.location),
        source_index,
        target_index,
      })),
    ),
  });
}

/**
 * Adds the two sides of the right angle. A degree of longitude shrinks with the cosine of the
 * start's latitude, so the way back can differ slightly. Going 0.01 degrees north gives 1112 m and
 * about 101 s.
 */
function drive([lng, lat]: [number, number], [toLng, toLat]: [number, number]) {
  const narrowing = Math.cos((lat * Math.PI) / 180);
  const distance = Math.round(METRES_A_DEGREE * (Math.abs(toLat - lat) + Math.abs(toLng - lng) * narrowing));
  return { distance, time: distance / METRES_A_SECOND };
}

const rounded = (degrees: number) => Number(degrees.toFixed(6));

const refuse = (statusCode: number, message: string) =>
  Response.json({ statusCode, message }, { status: statusCode });
