/*
 * Renews the one draft that the request names, once requireOwnServer has let the call through,
 * working from the invoice as it is stored now.
 */
import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { type DraftedInvoice, renewDraft } from '../_shared/billing/renewDraft.ts';
import { serverClient } from '../_shared/clients.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';

const Body = z.object({ invoiceId: z.guid() });

/** Called when the visit of a draft has changed. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const server = serverClient(env);
  const { invoiceId } = await bodyOf(request, Body);
  const read = server.from('invoices').select().eq('id', invoiceId).maybeSingle<DraftedInvoice>();
  const { data: invoice } = await read.throwOnError();
  // An invoice that no longer exists is read as null and still answered with success, as there is
  // nothing left to renew.
  if (invoice) await renewDraft(server, invoice);
  return Response.json({ success: true });
};
