import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { activeMember, serverClient } from '../_shared/clients.ts';
import { roadsAlong, type Place } from '../_shared/roads.ts';

/** More in one run than the app draws. */
const MOST_POINTS = 6000;

const Question = z.object({
  mode: z.literal('geometry'),
  points: z
    .array(z.object({ lat: z.number().min(-90).max(90), lng: z.number().min(-180).max(180) }))
    .min(2)
    .max(61),
});

/** The roads of a day's run, for the map. */
export const handler: Handler = async (request, env) => {
  const { points } = await bodyOf(request, Question);
  const server = serverClient(env);
  await activeMember(request, server);
  const roads = await roadsAlong(points, server, env);
  if (!roads) return Response.json({ success: true, enabled: false, reason: 'disabled', legs: [] });
  const most = Math.floor(MOST_POINTS / roads.length);
  return Response.json({ success: true, enabled: true, legs: roads.map((road) => thinned(road, most)) });
};

/** Both ends stay, and what lies between is spread evenly. */
function thinned(road: Place[], most: number): Place[] {
  if (road.length <= most) return road;
  const step = (road.length - 1) / (most - 1);
  return Array.from({ length: most }, (_, index) => road[Math.round(index * step)]!);
}
