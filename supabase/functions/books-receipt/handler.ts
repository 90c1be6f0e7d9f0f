import { z } from 'zod';
import { bodyOf, type Handler, Refusal } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { requireBooksOf } from '../_shared/siteSession.ts';
import type { ReceiptAnswer, ReceiptRequest } from './wire.ts';

const LINK_SECONDS = 300;

const Body = z.object({ business: z.uuid(), expense: z.uuid() }) satisfies z.ZodType<ReceiptRequest>;

/** Returns a link to an expense's receipt, as accountants can't read the file storage themselves. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const { business, expense } = await bodyOf(request, Body, 1024);
  await requireBooksOf(request, server, business);
  const { data } = await server
    .from('expenses')
    .select('receipt_url')
    .match({ id: expense, user_id: business })
    .not('needs_review', 'is', true)
    .maybeSingle()
    .throwOnError();
  const path = data?.receipt_url;
  // Members can write `receipt_url`, and so name another business's file.
  if (!path?.startsWith(`${business}/`)) throw new Refusal('not_found');
  // Not `createSignedUrl`: it puts the path into the URL, where ".." leads into another business's folder.
  const { data: files } = await server.storage
    .from('expense-receipts')
    .createSignedUrls([path], LINK_SECONDS);
  const link = files?.[0]?.signedUrl;
  if (!link) throw new Refusal('not_found');
  return Response.json({ success: true, link } satisfies ReceiptAnswer);
};
