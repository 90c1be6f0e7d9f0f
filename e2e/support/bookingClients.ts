import { randomUUID } from 'node:crypto';
import { Temporal } from 'temporal-polyfill';
import type { UsualBusiness } from './usualBusiness.ts';

/** Days until the agreed first visit of Rae's season, at 09:00. Nothing else is booked then. */
export const DAYS_UNTIL_SEASON = 5;

/**
 * Three more clients for Sam, without open visits. Wes has had Mowing three times, at 55 for 40 minutes. Uma is
 * new. Rae has a second address, "Shop", and has accepted quote 1201 and the offer of a season, 1202.
 * Add them before a phone is opened.
 */
export async function addBookingClients(sam: UsualBusiness) {
  const user_id = sam.ids.Sam;
  const ids = { Wes: randomUUID(), Uma: randomUUID(), Rae: randomUUID() };
  await sam.add(
    'clients',
    Object.entries(ids).map(([name, id], i) => ({
      id,
      user_id,
      name,
      address_text: `${i + 1} Long Rd, Enmore`,
      phone: `0412 555 ${900 + i}`,
      email: `${name.toLowerCase()}@clients.example`,
      lat: -33.895 + i * 0.003,
      lng: 151.18,
    })),
  );
  await sam.add('client_properties', [
    {
      user_id,
      client_id: ids.Rae,
      label: 'Shop',
      address_text: '9 Main St, Enmore',
      lat: -33.88,
      lng: 151.17,
    },
  ]);
  await sam.add(
    'jobs',
    [-42, -28, -14].map((day) => ({
      user_id,
      client_id: ids.Wes,
      service_type: 'Mowing',
      price: 55,
      duration_minutes: 40,
      scheduled_date: sam.days.date(day),
      assigned_to: user_id,
      status: 'completed',
      payment_status: 'paid',
      completed_at: sam.days.moment(day, 60),
    })),
  );
  return { ...ids, ...(await addAcceptedQuotes(sam, ids.Rae)) };
}

export type BookingClients = Awaited<ReturnType<typeof addBookingClients>>;

async function addAcceptedQuotes(sam: UsualBusiness, client_id: string) {
  const { ids, days, tzid } = sam;
  const [quoteId, offerId] = [randomUUID(), randomUUID()];
  const raes = { user_id: ids.Sam, client_id };
  const accepted = (description: string, price: number) => ({
    ...raes,
    type: 'quote' as const,
    status: 'sent' as const,
    accepted_at: days.moment(-1, 0),
    issue_date: days.date(-2),
    share_token: randomUUID().replaceAll('-', ''),
    items: [{ description, price }],
    total_amount: price,
    net_amount: price,
  });
  const terms = seasonFrom(days.date(DAYS_UNTIL_SEASON));
  const quote_meta = { type: 'seasonal', ...terms, start_time: '09:00' };

  await sam.add('invoices', [{ ...accepted('Fence wash', 150), id: quoteId, invoice_number: 1201 }]);
  await sam.add('invoices', [{ ...accepted('Mowing', 450), id: offerId, invoice_number: 1202, quote_meta }]);
  await sam.add('seasonal_plans', [{ ...raes, ...terms, tzid, origin_quote_id: offerId }]);
  return { quoteId, offerId };
}

/** Ten weekly visits at 45, billed on each 1st from the first visit to the last. */
function seasonFrom(start_date: string) {
  const start = Temporal.PlainDate.from(start_date);
  const firstBill = start.with({ day: 1 }).add({ months: start.day === 1 ? 0 : 1 });
  const total_payments = firstBill.until(start.add({ weeks: 9 }), { largestUnit: 'months' }).months + 1;
  return {
    service_type: 'Mowing',
    frequency: 'Weekly',
    start_date,
    total_visits: 10,
    visit_price_cents: 4500,
    season_total_cents: 45_000,
    billing_day: 1,
    next_billing_date: firstBill.toString(),
    total_payments,
    monthly_amount_cents: Math.ceil(45_000 / total_payments),
  };
}
