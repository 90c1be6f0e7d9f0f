import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, type Server } from '../_shared/clients.ts';
import { logoUrlOf } from '../_shared/documents/logo.ts';
import { businessNameOf } from '../_shared/documents/records.ts';
import { unsubscribePageOf } from '../_shared/mail/unsubscribing.ts';
import type { UnsubscribeAnswer, UnsubscribeRequest } from './wire.ts';

const Token = z.guid();
const Body = z.object({
  action: z.enum(['read', 'stop', 'start']),
  token: z.string(),
}) satisfies z.ZodType<UnsubscribeRequest>;

/**
 * Lets clients stop the e-mails that a business sends in its own words. Nobody signs in: the link's token is enough.
 * Mail programs post to the link's URL, and our site's page posts a body. Opening the URL changes nothing, as mail
 * scanners do that too.
 */
export const handler: Handler = async (request, env) => {
  const link = new URL(request.url).searchParams.get('t');
  if (request.method !== 'POST') {
    const location = unsubscribePageOf(env, encodeURIComponent(link ?? ''));
    return new Response(null, { status: 303, headers: { location, 'cache-control': 'no-store' } });
  }
  const server = serverClient(env);
  if (link !== null) {
    await choose(server, link, true);
    return new Response(null);
  }
  const { action, token } = await bodyOf(request, Body, 4096);
  if (action !== 'read') await choose(server, token, action === 'stop');
  return Response.json({ success: true, found: await read(server, token) } satisfies UnsubscribeAnswer);
};

async function choose(server: Server, token: string, p_is_unsubscribed: boolean): Promise<void> {
  if (!Token.safeParse(token).success) return;
  await server.rpc('set_unsubscribed', { p_link_id: token, p_is_unsubscribed }).throwOnError();
}

async function read(server: Server, token: string): Promise<UnsubscribeAnswer['found']> {
  if (!Token.safeParse(token).success) return null;
  const { data } = await server
    .from('unsubscribe_links')
    .select('email, stopped_at, business:profiles!user_id(id, business_name, full_name, logo_url)')
    .eq('id', token)
    .maybeSingle()
    .throwOnError();
  if (!data) return null;
  const { business } = data;
  return {
    business: businessNameOf(business),
    logo: logoUrlOf(server, business),
    email: data.email,
    isUnsubscribed: data.stopped_at !== null,
  };
}
