import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { PROVIDER, roadsAlong } from '../_shared/roads.ts';
import { activeStaffMember } from '../_shared/staff.ts';

const Question = z.object({
  points: z
    .array(z.object({ lat: z.number().min(-90).max(90), lng: z.number().min(-180).max(180) }))
    .min(2)
    .max(50),
});

const ATTRIBUTION = '© OpenStreetMap contributors, routed by Geoapify';

/** For an unknown road. The app drops a distance without a known provider. */
const UNKNOWN = { metres: null, provider: null, map_data_date: null, fetched_at: null };

/** How far it is by road from each point to the next, for the mileage log. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const member = await activeStaffMember(request, server);
  const { points } = await bodyOf(request, Question);
  const roads = await roadsAlong(points, member, server, env);
  const legs = points.slice(1).map((_, index) => {
    const { metres = null, fetched_at = null } = roads?.[index] ?? {};
    return metres === null ? UNKNOWN : { ...UNKNOWN, metres, provider: PROVIDER, fetched_at };
  });
  return Response.json({ success: true, legs, attribution: roads && ATTRIBUTION });
};
