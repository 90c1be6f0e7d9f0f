import { z } from 'zod';
import { bodyOf, type Handler, isRefusal } from '../_shared/answer.ts';
import { isAllowedLimit } from '../_shared/billing/autopayLimit.ts';
import { hasProcessor } from '../_shared/cards/processor.ts';
import { createSetupLink, setupLimitCents } from '../_shared/cards/setup.ts';
import { merchantOf, methodsOf, refuseIfAny, whyNotOnline } from '../_shared/cards/terms.ts';
import { REFUSALS, type SetupLinkAnswer, type SetupLinkRequest } from '../_shared/cards/wire.ts';
import { serverClient } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { rowOf, staffBusinesses } from '../_shared/staff.ts';

const Body = z.object({
  clientId: z.guid(),
  autoPayLimit: z.number().refine(isAllowedLimit).optional(),
}) satisfies z.ZodType<SetupLinkRequest>;

export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const businessIds = await staffBusinesses(request, server);
  const { clientId, autoPayLimit } = await bodyOf(request, Body);
  const client = await rowOf(server, 'clients', clientId, businessIds);
  const merchant = await merchantOf(server, client.user_id);
  refuseIfAny(hasProcessor(env) ? whyNotOnline(merchant) : 'server_misconfigured');

  try {
    await limit(server, { kind: 'setup_link', subject: clientId, most: 1, minutes: 10 });
  } catch (error) {
    if (!isRefusal(error, 'rate_limit')) throw error;
    // With status 200: the app doesn't look for this code in the body of an error.
    return Response.json({
      success: false,
      code: 'rate_limit',
      error: REFUSALS.rate_limit,
    } satisfies SetupLinkAnswer);
  }
  const limitCents = await setupLimitCents({ server, env }, client, merchant, autoPayLimit);
  const methods = methodsOf(merchant);
  const link = await createSetupLink({ server, env }, client, limitCents, {
    // With a single payment method there is no other link to offer.
    withCardUrl: methods.includes('card') && methods.length > 1,
  });
  return Response.json({ success: true, ...link } satisfies SetupLinkAnswer);
};
