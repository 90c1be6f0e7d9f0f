import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { drivesBetween } from '../_shared/drives.ts';
import { roadsAlong, type Place } from '../_shared/roads.ts';
import { activeMember } from '../_shared/staff.ts';

/** The app refuses an answer whose roads have more points. */
const MOST_POINTS = 6000;

const Question = z.object({
  mode: z.enum(['geometry', 'legs']).optional(),
  points: z
    .array(z.object({ lat: z.number().min(-90).max(90), lng: z.number().min(-180).max(180) }))
    .min(2)
    .max(61),
});

const DISABLED = { enabled: false, reason: 'disabled' };

/**
 * The roads of a day's run: their lines for the map, or their lengths. Without a mode, the drives between all points.
 */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const member = await activeMember(request, server);
  const { mode, points } = await bodyOf(request, Question);
  if (!mode) {
    const table = await drivesBetween(points, member, server, env);
    return Response.json({ success: true, ...(table ?? { durations: [], distances: [], meta: DISABLED }) });
  }

  const roads = await roadsAlong(points, member, server, env);
  if (!roads) return Response.json({ success: true, ...DISABLED, legs: [] });
  const most = Math.floor(MOST_POINTS / roads.length);
  const legs =
    mode === 'legs' ? roads.map(({ metres }) => ({ metres })) : roads.map(({ line }) => thinned(line, most));
  return Response.json({ success: true, enabled: true, legs });
};

/** Keeps both ends of the road, and evenly spread points between them. */
function thinned(road: Place[], most: number): Place[] {
  if (road.length <= most) return road;
  const step = (road.length - 1) / (most - 1);
  return Array.from({ length: most }, (_, index) => road[Math.round(index * step)]!);
}
