import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { invoiceLinks } from '../_shared/cards/invoiceLinks.ts';
import type { InvoiceLinksAnswer } from '../_shared/cards/wire.ts';
import { serverClient } from '../_shared/clients.ts';
import { rowOf, staffBusinesses } from '../_shared/staff.ts';

const Body = z.object({ invoiceId: z.guid() });

export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const businessIds = await staffBusinesses(request, server);
  const { invoiceId } = await bodyOf(request, Body);
  const invoice = await rowOf(server, 'invoices', invoiceId, businessIds);
  const links = await invoiceLinks({ server, env }, invoice);
  // Members' phones text these links to clients later, but may not write the columns themselves.
  if (links.payUrl || links.setupUrl) {
    const columns = { stripe_pay_url: links.payUrl || null, stripe_autopay_url: links.setupUrl || null };
    await server.from('invoices').update(columns).eq('id', invoiceId).throwOnError();
  }
  return Response.json({ success: true, ...links } satisfies InvoiceLinksAnswer);
};
