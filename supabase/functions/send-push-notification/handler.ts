import { z } from 'zod';
import { bodyOf, Refusal, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller, type Server } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { sendPush } from '../_shared/push.ts';
import { dayAndMonthIn, textIn } from '../_shared/pushTexts.ts';

/** A phone's notice holds 4 KB, and the request also has the keys and parameters of its texts. */
const MOST_BYTES = 16 * 1024;

const Notice = z.object({
  user_id: z.uuid(),
  /**
   * `title` and `body` are in the sender's language. They are used if the server has no text for `title_key` or
   * `body_key`.
   */
  title: z.string().min(1),
  body: z.string(),
  title_key: z.string().nullish(),
  body_key: z.string().nullish(),
  params: z.record(z.string(), z.union([z.string(), z.number(), z.null()])).default({}),
  data: z.record(z.string(), z.json()).default({}),
  category: z.string().default('crew'),
});

/** Sends a push notification to another member of the business, in their language. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const sender = await signedInCaller(request, server);
  const notice = await bodyOf(request, Notice, MOST_BYTES);
  const country = await countryOfColleagues(server, sender, notice);
  await limit(server, { kind: 'push', subject: sender, most: 500, minutes: 60 });

  const { user_id, title, title_key, body, body_key, data, category } = notice;
  const day = z.iso.date().safeParse(notice.params.date).data;
  const sent = await sendPush({ server, env }, user_id, {
    category,
    data,
    wordsIn(language) {
      const params = day ? { ...notice.params, date: dayAndMonthIn(language, day, country) } : notice.params;
      return {
        title: textIn(language, title_key, params) ?? title,
        body: textIn(language, body_key, params) ?? body,
      };
    },
  });
  return Response.json({ success: true, sent });
};

/** The only notice that the owner can send to members whom they have deactivated. */
const FAREWELL = 'team.scheduleUpdateTitle';

/** The country of the business in which both are members. Throws if they aren't colleagues. */
async function countryOfColleagues(
  server: Server,
  caller: string,
  { user_id: receiver, title_key }: z.output<typeof Notice>,
): Promise<string | null> {
  const { data: memberships } = await server
    .from('business_members')
    .select('user_id, business_id, is_active, business:profiles(country)')
    .in('user_id', [caller, receiver])
    .throwOnError();
  const own = memberships
    .filter((row) => row.user_id === caller && row.is_active)
    .map((row) => row.business_id);
  const colleague = memberships.find(
    ({ user_id, business_id, is_active }) =>
      user_id === receiver &&
      own.includes(business_id) &&
      (is_active || (business_id === caller && title_key === FAREWELL)),
  );
  if (!colleague) throw new Refusal('not_a_member');
  return colleague.business.country;
}
