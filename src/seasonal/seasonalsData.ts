import { getClient } from '@/core/backend/state';
import { trackFreshness } from '@/core/backend/freshness';
import { getBusinessToday } from '@/core/businessDay';
import { getCachedOnlinePaymentsOff } from '@/core/identity';
import { dataOf } from '@/core/net';
import { buildAgreements } from './agreements';
import type { SeasonalAgreement } from './types';

const READ_MS = 12_000;
const MOST_OFFERS = 500;
const MOST_PLANS = 1000;

const CLIENT_COLUMNS = `id, name, invoice_name, address_text, phone, email, invoice_email, lat, lng,
  preferred_day_of_week, unit_billing, state, custom_tax_rate`;

const QUOTE_COLUMNS = `id, client_id, invoice_number, status, accepted_at, created_at, last_sent_at, total_amount,
  share_token, invoice_note, items, quote_meta, work_at, sent_via, email_status`;

const PLAN_COLUMNS = `id, client_id, origin_quote_id, root_job_id, service_type, frequency, start_date, total_visits,
  visits_completed, visit_price_cents, monthly_amount_cents, season_total_cents, total_payments, payments_made,
  amount_billed_cents, billing_day, next_billing_date, billing_status, created_at`;

const fetchOffers = (who: object) =>
  dataOf(
    getClient()
      .from('invoices')
      .select(`${QUOTE_COLUMNS}, client:clients(${CLIENT_COLUMNS})`)
      .match({ ...who, type: 'quote' })
      .eq('quote_meta->>type', 'seasonal')
      .order('created_at', { ascending: false })
      .limit(MOST_OFFERS),
    READ_MS,
  );

const fetchPlans = (who: object) =>
  dataOf(
    getClient()
      .from('seasonal_plans')
      .select(
        `${PLAN_COLUMNS}, client:clients(${CLIENT_COLUMNS}),
        quote:invoices!seasonal_plans_origin_quote_id_fkey(${QUOTE_COLUMNS}),
        root:jobs!seasonal_plans_root_job_id_fkey(property:client_properties(address_text)),
        bills:invoices!invoices_seasonal_plan_id_fkey(id, seasonal_plan_id, invoice_number, installment_number, status,
          total_amount, net_amount, fees_passed, issue_date, due_date, paid_at, processing_at,
          share_token),
        visits:jobs!jobs_seasonal_plan_id_fkey(id, seasonal_plan_id, scheduled_date, status, completed_at)`,
      )
      .match(who)
      .eq('visits.archived', false)
      .order('created_at', { ascending: false })
      .limit(MOST_PLANS),
    READ_MS,
  );

const fetchAuthorities = (businessId: string, client: object) =>
  dataOf(
    getClient()
      .from('payment_authorities')
      .select('client_id, autopay_state, max_amount_cents')
      .match({ merchant_id: businessId, ...client })
      .neq('autopay_state', 'off'),
    READ_MS,
  );

/** Sends three requests at once, however many seasons there are. */
async function fetchSeasonals(businessId: string, clientId: string): Promise<SeasonalAgreement[]> {
  const client = clientId ? { client_id: clientId } : {};
  const [offers, plans, savedPayments] = await Promise.all([
    fetchOffers({ user_id: businessId, ...client }),
    fetchPlans({ user_id: businessId, ...client }),
    // The agreements can be shown without AutoPay.
    fetchAuthorities(businessId, client).catch(() => []),
  ]);
  const clients = [...offers, ...plans].flatMap((row) => row.client ?? []);
  return buildAgreements({
    quotes: [...offers, ...plans.flatMap(({ quote }) => quote ?? [])],
    plans,
    bills: plans.flatMap(({ bills }) => bills),
    visits: plans.flatMap(({ visits }) => visits),
    clients: Object.fromEntries(clients.map((each) => [each.id, each])),
    // While clients can't pay online, nothing is charged.
    savedPayments: savedPayments.map((saved) => ({
      ...saved,
      ...(getCachedOnlinePaymentsOff() && { autopay_state: 'paused' }),
    })),
    today: getBusinessToday(),
  });
}

let running: { key: string; isFresh: () => boolean; found: Promise<SeasonalAgreement[]> } | undefined;

/** Simultaneous calls share a load: an opening list calls twice, when it mounts and when its screen gets focus. */
export function loadSeasonals(businessId: string, clientId = ''): Promise<SeasonalAgreement[]> {
  const key = `${businessId}:${clientId}`;
  if (running?.key === key && running.isFresh()) return running.found;
  const load = { key, isFresh: trackFreshness(), found: fetchSeasonals(businessId, clientId) };
  const forget = () => {
    if (running === load) running = undefined;
  };
  load.found.then(forget, forget);
  running = load;
  return load.found;
}
