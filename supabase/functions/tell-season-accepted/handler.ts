import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { sendPush } from '../_shared/push.ts';
import { dayIn, textIn } from '../_shared/pushTexts.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';

const Body = z.object({ planId: z.guid() });

interface Plan {
  user_id: string;
  start_date: string;
  client: { name: string };
  business: { country: string | null };
}

/** Tells the owner that a client has accepted the offer of a season: its first visit can be booked. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const server = serverClient(env);
  const { planId } = await bodyOf(request, Body);
  const { data: plan } = await server
    .from('seasonal_plans')
    .select(
      'user_id, start_date, client:clients(name), business:profiles!seasonal_plans_user_id_fkey(country)',
    )
    .eq('id', planId)
    .single<Plan>()
    .throwOnError();
  await sendPush({ server, env }, plan.user_id, {
    category: 'seasonal',
    data: { screen: 'Seasonals' },
    wordsIn: (language) => {
      const params = {
        name: plan.client.name,
        date: dayIn(language, plan.start_date, plan.business.country),
      };
      return {
        title: textIn(language, 'seasonals.bookBannerTitle', params)!,
        body: textIn(language, 'seasonals.bookBannerBody', params)!,
      };
    },
  });
  return Response.json({ success: true });
};
