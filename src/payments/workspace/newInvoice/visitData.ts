import { Temporal } from 'temporal-polyfill';
import { z } from 'zod';
import { HOURS_AHEAD, rankInvoiceVisits } from '@/invoicing/invoiceVisits';
import { getClient } from '@/core/backend/state';
import { resolveBusinessTz } from '@/core/businessDay';
import type { Row } from '@/core/database';
import { dataAndCountOf, dataOf } from '@/core/net';

const LOOKUP_MS = 10_000;
const MOST_OF_A_KIND = 10;
const MOST_BALANCES = 500;

const whole = z.int().nonnegative();
const Balances = z.array(
  z.object({
    service_type: z.string().nullable(),
    price_per_visit_cents: whole.nullable(),
    used_visits: whole,
    total_visits: whole,
  }),
);

/** The client's visits that a new invoice may be for, the likeliest first. */
export async function fetchVisitsToInvoice(businessId: string, clientId: string): Promise<Row<'jobs'>[]> {
  const tzid = resolveBusinessTz();
  const now = Temporal.Now.zonedDateTimeISO(tzid);
  const today = now.toPlainDate().toString();
  const lastDay = now.add({ hours: HOURS_AHEAD }).toPlainDate().toString();
  const ofClient = { user_id: businessId, client_id: clientId };

  const unbilled = (status: 'pending' | 'completed', ascending: boolean) =>
    getClient()
      .from('jobs')
      .select('*')
      .match({ ...ofClient, status, payment_status: 'unpaid', archived: false })
      .is('invoice_id', null)
      .is('seasonal_plan_id', null)
      .is('bill_to_invoice_id', null)
      .is('quote_visit_id', null)
      .order('scheduled_date', { ascending, nullsFirst: false })
      .limit(MOST_OF_A_KIND);

  const [balances, ...visits] = await Promise.all([
    fetchBalances(ofClient),
    dataOf(unbilled('pending', true).gte('scheduled_date', today).lte('scheduled_date', lastDay), LOOKUP_MS),
    dataOf(unbilled('pending', false).lt('scheduled_date', today), LOOKUP_MS),
    dataOf(unbilled('completed', false), LOOKUP_MS),
  ]);
  return rankInvoiceVisits(visits.flat(), now.toInstant().toString(), tzid, balances);
}

/** Throws if the answer is incomplete or invalid, so that no prepaid visit is offered for an invoice. */
async function fetchBalances(ofClient: { user_id: string; client_id: string }) {
  const read = getClient()
    .from('prepaid_balances')
    .select('service_type, price_per_visit_cents, used_visits, total_visits', { count: 'exact' })
    .match({ ...ofClient, status: 'active' })
    .order('id')
    .limit(MOST_BALANCES);
  const { data, count } = await dataAndCountOf(read, LOOKUP_MS);
  if (count !== data.length || !Balances.safeParse(data).success) {
    throw new Error('Prepaid visit records were incomplete.');
  }
  return data;
}
