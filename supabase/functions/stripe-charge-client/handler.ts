import { z } from 'zod';
import { bodyOf, type Handler, isRefusal } from '../_shared/answer.ts';
import { renewDraft } from '../_shared/billing/renewDraft.ts';
import { chargeInvoice, whyMayNotCharge } from '../_shared/cards/charge.ts';
import { refusal } from '../_shared/cards/processor.ts';
import { refuseIfAny } from '../_shared/cards/terms.ts';
import type { ChargeRequest } from '../_shared/cards/wire.ts';
import { callerId, serverClient } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { membershipsOf, rowOf } from '../_shared/staff.ts';

const Body = z.object({ jobId: z.guid(), invoiceId: z.guid() }) satisfies z.ZodType<ChargeRequest>;

export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const caller = await callerId(request, server);
  if (!caller) throw refusal('not_authenticated');
  const { jobId, invoiceId } = await bodyOf(request, Body);
  const memberships = await membershipsOf(server, caller);
  const businessIds = memberships.map(({ business_id }) => business_id);
  const invoice = await rowOf(server, 'invoices', invoiceId, businessIds);
  refuseIfAny(whyMayNotCharge(memberships.find(({ business_id }) => business_id === invoice.user_id)!));

  const job = await rowOf(server, 'jobs', jobId, [invoice.user_id]);
  if (job.invoice_id !== invoice.id) throw refusal('job_invoice_mismatch');

  // The member has seen another sum.
  if (await renewDraft(server, invoice)) throw refusal('invoice_changed');

  // Whoever keeps trying a declined card is fined by the card networks.
  const budget = { kind: 'charge', subject: invoice.id, most: 10, minutes: 60, code: 'too_many_tries' };
  await limit(server, budget).catch((error: unknown) => {
    throw isRefusal(error, budget.code) ? refusal('too_many_tries') : error;
  });
  const answer = await chargeInvoice({ server, env }, invoice);
  return Response.json(answer, { status: answer.success ? 200 : 400 });
};
