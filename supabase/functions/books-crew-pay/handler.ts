import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { businessDayOf } from '../_shared/businessDay.ts';
import { serverClient, type Server } from '../_shared/clients.ts';
import { countedWithCost } from '../_shared/expenses.ts';
import { payNotInExpenses, crewPayExpenses } from '../_shared/hours/crewPay.ts';
import { readCrewEstimate } from '../_shared/hours/records.ts';
import type { Query } from '../_shared/query.ts';
import { readAll } from '../_shared/readAll.ts';
import { requireBooksOf } from '../_shared/siteSession.ts';
import { getTaxConfig } from '../_shared/tax.ts';
import type { CrewPayAnswer, CrewPayRequest, MissingCrewPay } from './wire.ts';

const Body = z.object({
  businessId: z.guid(),
  startKey: z.iso.date().nullable(),
  endKey: z.iso.date().nullable(),
  isRegistered: z.boolean(),
}) satisfies z.ZodType<CrewPayRequest>;

/**
 * Tells accountants how much crew pay of a period isn't entered as an expense yet. They may not see the crew's names,
 * hours and rates.
 */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const asked = await bodyOf(request, Body);
  await requireBooksOf(request, server, asked.businessId);
  return Response.json({ success: true, crew: await crewPayOf(server, asked) } satisfies CrewPayAnswer);
};

async function crewPayOf(
  server: Server,
  { businessId, startKey, endKey, isRegistered }: CrewPayRequest,
): Promise<MissingCrewPay | null> {
  const [{ data: profile }, { data: members }] = await Promise.all([
    server
      .from('profiles')
      .select('tzid, country, custom_tax_rate')
      .eq('id', businessId)
      .single()
      .throwOnError(),
    server
      .from('business_members')
      .select('user_id, display_name, role, is_active, hourly_rate, past_rates')
      .eq('business_id', businessId)
      .throwOnError(),
  ]);
  const dayOf = (moment: string) => businessDayOf(profile, new Date(moment));
  const expenses = () =>
    server
      .from('expenses')
      .select(
        'category, description, vendor, date_incurred, amount, gst_included, gst_code, gst_amount, needs_review',
      )
      .eq('user_id', businessId)
      .gte('date_incurred', startKey ?? '-infinity')
      .lte('date_incurred', endKey ?? 'infinity')
      .order('id');
  const [estimate, expenseRows] = await Promise.all([
    readCrewEstimate({ client: server, readAll: wholeList, dayOf }, members, businessId, startKey, endKey),
    wholeList(expenses),
  ]);
  const cfg = getTaxConfig(profile.country, profile.custom_tax_rate);
  const open = payNotInExpenses(
    estimate?.members ?? [],
    crewPayExpenses(countedWithCost(expenseRows, cfg, isRegistered)),
  );
  return open && { total: open.total, missingRates: open.missingRateNames.length };
}

const wholeList = <Row>(query: Query<Row>) =>
  readAll(query, {
    ask: async (answer) => {
      const { data, count, error } = await answer;
      if (error) throw error;
      return { data, count };
    },
  });
