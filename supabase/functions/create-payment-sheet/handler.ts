import { z } from 'zod';
import { bodyOf, type Handler, isRefusal, Refusal } from '../_shared/answer.ts';
import { renewDraft } from '../_shared/billing/renewDraft.ts';
import { PROCESSOR_MS, refusal } from '../_shared/cards/processor.ts';
import { merchantOf } from '../_shared/cards/terms.ts';
import type { PaymentSheetAnswer, PaymentSheetRequest } from '../_shared/cards/wire.ts';
import { serverClient } from '../_shared/clients.ts';
import { rowOf, staffBusinesses } from '../_shared/staff.ts';
import { openSheet } from './openSheet.ts';

const Body = z.object({ invoiceId: z.guid() }) satisfies z.ZodType<PaymentSheetRequest>;

const reply = (answer: PaymentSheetAnswer) => Response.json(answer);

/** Prepares a card payment that the client makes on a member's phone. The processor's event records it. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const businessIds = await staffBusinesses(request, server);
  const publishableKey = env('CARDS_PUBLISHABLE_KEY');
  if (!publishableKey) throw refusal('server_misconfigured');
  const { invoiceId } = await bodyOf(request, Body);
  const read = () => rowOf(server, 'invoices', invoiceId, businessIds);
  let invoice = await read();
  // The app knows this sentence, and translates it.
  if (invoice.type === 'quote') throw new Refusal('is_quote', 'Quotes cannot take payment');
  // Updates the draft first, as the client sees the sum on the sheet.
  if (await renewDraft(server, invoice)) invoice = await read();
  const merchant = await merchantOf(server, invoice.user_id);
  const cards = { server, env, deadline: AbortSignal.timeout(PROCESSOR_MS) };
  try {
    return reply({
      success: true,
      clientSecret: await openSheet(cards, invoice, merchant),
      publishableKey,
      merchantCountry: merchant.country ?? undefined,
      businessName: merchant.business_name ?? undefined,
    });
  } catch (error) {
    if (isRefusal(error, 'already_paid')) return reply({ success: true, code: 'already_paid' });
    throw error;
  }
};
