/*
 * Marks an invoice of the caller's businesses as paid by hand. An online payment that is still
 * open is closed before the database function sets the mark, so the two ways of paying don't stay
 * open side by side. An online payment that got in first, or prepaid visits without a client,
 * doesn't make the request fail: the answer is a success with a warning.
 */
import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { renewDraft } from '../_shared/billing/renewDraft.ts';
import { closePayment, runningPayment } from '../_shared/cards/payments.ts';
import { PROCESSOR_MS, refuseProcessorError } from '../_shared/cards/processor.ts';
import { refuseIfAny } from '../_shared/cards/terms.ts';
import type { MarkPaidAnswer, MarkPaidRequest } from '../_shared/cards/wire.ts';
import { serverClient } from '../_shared/clients.ts';
import { wasPaidOnline } from '../_shared/invoices/financials.ts';
import { rowOf, staffBusinesses } from '../_shared/staff.ts';

const Body = z.object({
  invoiceId: z.guid(),
  paidAt: z.union([z.iso.datetime({ offset: true }), z.iso.date()]).optional(),
}) satisfies z.ZodType<MarkPaidRequest>;

const PAID_ONLINE =
  'The client has already paid this invoice online. If they also paid you directly, they have paid twice.';
const NO_BALANCE = 'This invoice has prepaid visits but no client, so no prepaid balance was opened.';

/** Records money that came by other means than the card processor. Repeating the request changes nothing. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const businessIds = await staffBusinesses(request, server);
  const { invoiceId, paidAt } = await bodyOf(request, Body);
  const read = () => rowOf(server, 'invoices', invoiceId, businessIds);
  const invoice = await read();
  // An invoice that is already paid ends here, before the processor is asked or a row is written.
  if (invoice.status === 'paid') return marked(wasPaidOnline(invoice) ? PAID_ONLINE : undefined);

  // The time limit starts here, and the lookup and the closing share it.
  const cards = { server, env, deadline: AbortSignal.timeout(PROCESSOR_MS) };
  const running = await runningPayment(cards, invoiceId);
  if (running?.status === 'open') await closePayment(cards, running).catch(refuseProcessorError);

  await renewDraft(server, invoice);
  const mark = server.rpc('mark_invoice_paid', {
    p_invoice_id: invoiceId,
    p_paid_at: paidAt,
    p_is_by_hand: true,
  });
  const { data: obstacle } = await mark.throwOnError();
  // The status read above can be out of date by now, so `already_paid` is an expected result and
  // not a refusal.
  if (obstacle !== 'already_paid') refuseIfAny(obstacle);
  // `invoice` was read before the mark, so the row is read again to learn whether the payment that
  // got in first came online.
  if (obstacle === 'already_paid' && wasPaidOnline(await read())) return marked(PAID_ONLINE);
  return marked(!invoice.client_id && hasPrepaidVisits(invoice.items) ? NO_BALANCE : undefined);
};

const marked = (warning?: string) => Response.json({ success: true, warning } satisfies MarkPaidAnswer);

/**
 * The items come as unknown data. A value that isn't a list gives false, and so does an item that
 * is null or has no count, because `undefined > 0` is false.
 */
const hasPrepaidVisits = (items: unknown) =>
  Array.isArray(items) && items.some((item) => item?.prepaid_visits > 0);
