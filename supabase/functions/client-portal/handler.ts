/*
 * Answers three actions for the e-mail address that the session stands for: reading the page,
 * stopping AutoPay, and getting a link to set it up. Reading hands the address to `fetchPortal`.
 * The other two first look up the client with `clientAt`, so a client's id in the body opens
 * nothing by itself. What can't be done leaves as a thrown refusal.
 */
import { z } from 'zod';
import { bodyOf, type Handler, Refusal } from '../_shared/answer.ts';
import { type PaymentContext, PROCESSOR_MS, refusal } from '../_shared/cards/processor.ts';
import { setupLinkToOffer, stopAutopay } from '../_shared/cards/setup.ts';
import { serverClient } from '../_shared/clients.ts';
import type { Row } from '../_shared/database.ts';
import { SUPPORTED_LANGUAGES } from '../_shared/language.ts';
import { signedInAddress } from '../_shared/siteSession.ts';
import { fetchPortal } from './portal.ts';
import type { PortalReadAnswer, PortalRequest, PortalSetUpAnswer, PortalStopAnswer } from './wire.ts';

const clientId = z.guid();
const Body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('read'),
    language: z.enum(SUPPORTED_LANGUAGES),
    opened: z.array(z.string()).max(20).optional(),
  }),
  z.object({ action: z.literal('stop'), clientId }),
  z.object({ action: z.literal('set_up'), clientId }),
]) satisfies z.ZodType<PortalRequest>;

/**
 * Serves the page on which clients see their invoices, visits and AutoPay. They have no account, but sign in with their
 * e-mail address.
 */
export const handler: Handler = async (request, env) => {
  // One signal, started here and passed along in `cards`, so time spent earlier in the request
  // counts against the processor's time too.
  const cards = { server: serverClient(env), env, deadline: AbortSignal.timeout(PROCESSOR_MS) };
  const email = await signedInAddress(request, cards.server);
  const body = await bodyOf(request, Body, 4096);
  if (body.action === 'read') {
    const businesses = await fetchPortal(cards, email, body);
    return Response.json({ success: true, email, businesses } satisfies PortalReadAnswer);
  }
  const client = await clientAt(cards, email, body.clientId);
  if (body.action === 'stop') {
    await stopAutopay(cards, client);
    return Response.json({ success: true } satisfies PortalStopAnswer);
  }
  const url = await setupLinkToOffer(cards, client.id, { isAskedFor: true });
  // For example, the business has switched payments off since the page was read.
  if (!url) throw refusal('server_misconfigured');
  return Response.json({ success: true, url } satisfies PortalSetUpAnswer);
};

async function clientAt({ server }: PaymentContext, p_email: string, id: string): Promise<Row<'clients'>> {
  const read = server.rpc('clients_at', { p_email }).select().eq('id', id);
  const { data } = await read.maybeSingle().throwOnError();
  // An unknown id and one that belongs to another address get the same answer, so the caller
  // doesn't learn whether such a client exists.
  if (!data) throw new Refusal('access_denied');
  return data;
}
