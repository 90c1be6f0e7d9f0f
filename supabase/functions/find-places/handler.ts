import { z } from 'zod';
import { bodyOf, Refusal, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller, type Server } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { findPlaces, locatePlace, PlacesRefused } from '../_shared/places.ts';
import { shownMembership } from '../_shared/staff.ts';

const ANSWER_MS = 10_000;
/** A slowly typed address takes a request for most letters. An old client book can have hundreds of addresses. */
const MOST_A_DAY = 20_000;

const Token = z.string().max(100);
const Question = z.union([
  z.object({
    search: z.object({
      text: z.string().max(300),
      token: Token,
      country: z
        .string()
        .regex(/^[a-z]{2}$/)
        .nullable(),
      bias: z.object({ lat: z.number(), lng: z.number() }).nullable(),
      nearbyOnly: z.boolean(),
    }),
  }),
  z.object({ place: z.object({ id: z.string().max(1000), token: Token }) }),
]);

/**
 * Whose limit counts: the business's, as its owner can make many logins. An owner who is still setting up has a limit
 * of their own. Members who were switched off are refused.
 */
async function payerFor(user_id: string, server: Server): Promise<string> {
  const member = await shownMembership(server, user_id);
  if (member) return member.business_id;
  const former = server.from('business_members').select('id').eq('user_id', user_id).limit(1);
  if ((await former.throwOnError()).data.length) throw new Refusal('not_a_member');
  return user_id;
}

/** Calls the places service on behalf of browsers, whose own calls it refuses. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const subject = await payerFor(await signedInCaller(request, server), server);
  const question = await bodyOf(request, Question);
  const key = env('PLACES_KEY');
  if (!key) throw new Refusal('places_missing');
  await limit(server, { kind: 'places', subject, most: MOST_A_DAY, minutes: 24 * 60 });

  const service = { url: env('PLACES_URL') ?? '', apiUrl: env('PLACES_API_URL') ?? '', key };
  const signal = AbortSignal.timeout(ANSWER_MS);
  try {
    if ('search' in question) {
      return Response.json({ places: await findPlaces(service, question.search, signal) });
    }
    const { id, token } = question.place;
    return Response.json(await locatePlace(service, id, token, signal));
  } catch (error) {
    if (error instanceof PlacesRefused) throw new Refusal('places_refused');
    throw error;
  }
};
