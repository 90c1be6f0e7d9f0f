import { randomUUID } from 'node:crypto';
import { Temporal } from 'temporal-polyfill';
import { fromCents, round2Money } from '../../supabase/functions/_shared/money.ts';
import type { Region } from '../region.ts';
import type { NewRow } from '../rows.ts';
import {
  BOOKINGS,
  OPEN_QUOTES,
  ACCEPTED_QUOTES,
  INVOICES_WITHOUT_VISIT,
  SEASON_OFFERS,
  STEPS,
  OFF_PLAN_VISITS,
  type Booking,
} from './bookings.ts';
import type { Days } from './days.ts';
import { withBillsSoFar, demoSeasons, offeredSeason } from './season.ts';

interface Business {
  id: string;
  region: Region;
  is_gst_registered?: boolean;
  clients: (Pick<NewRow<'clients'>, 'email' | 'address_text' | 'lat' | 'lng'> & {
    id: string;
    name: string;
    gst_free?: boolean;
  })[];
  members: { id: string; full_name: string }[];
}

const DAYS_BACK = 21;

/**
 * The work of the last weeks and of the days ahead. The database then continues each series. Today's run is still open,
 * whatever the hour. Most earlier work is invoiced on the next day, and paid some days later.
 */
export function demoWork(business: Business, days: Days) {
  const user_id = business.id;
  const clientOf = (name: string) => business.clients.find((client) => client.name === name)!;
  const memberOf = (firstName?: string | null) =>
    business.members.find((member) => member.full_name.split(' ')[0] === firstName)?.id ?? null;

  const invoices: (NewRow<'invoices'> & { id: string })[] = [];
  function write(
    day: number,
    name: string,
    description: string,
    price: number,
    more: Partial<NewRow<'invoices'>>,
  ) {
    const client = clientOf(name);
    const id = randomUUID();
    invoices.push({
      id,
      user_id,
      client_id: client.id,
      client_name_snapshot: name,
      status: 'sent',
      issue_date: days.date(day),
      created_at: days.moment(day, 600),
      last_sent_at: days.moment(day, 600),
      sent_via: client.email ? 'email' : 'sms',
      share_token: randomUUID().replaceAll('-', ''),
      items: [{ id: 'primary', description, price }],
      total_amount: price,
      net_amount: price,
      stripe_fee: 0,
      gst_free: client.gst_free ?? false,
      gst_amount: business.is_gst_registered && !client.gst_free ? round2Money(price / 11) : 0,
      ...more,
    });
    return id;
  }

  const held = new Map<string, number>();
  /**
   * Adds `amount` to the sum that is kept under the name `run`. Returns the sum before. Some of these sums are the
   * minutes of a worker's day, and others the number of all visits on a day.
   */
  function addToRun(run: string, amount: number): number {
    const before = held.get(run) ?? 0;
    held.set(run, before + amount);
    return before;
  }

  function visit(booking: Booking, day: number) {
    const { client, service, price, minutes, worker } = booking;
    const offPlan = OFF_PLAN_VISITS[`${client} ${day}`];
    const isDone = day < 0 && !offPlan?.status;
    const isBilled = isDone && day < -1 && !booking.seasonOf;
    const paid_at = isBilled && day < -4 && !offPlan ? days.moment(day + 3, 300) : null;
    const start = addToRun(`${worker} ${day}`, minutes + 12);
    const { id: client_id, address_text: location_address, lat, lng } = clientOf(client);
    return {
      id: randomUUID(),
      user_id,
      client_id,
      location_address,
      lat,
      lng,
      service_type: service,
      price,
      duration_minutes: minutes,
      scheduled_date: days.date(day),
      sort_order: addToRun(`all ${day}`, 1) + 1,
      fixed_start_time: booking.startsAt ?? null,
      // The owner has done the visits that nobody was assigned to.
      assigned_to: worker === undefined || (isDone && !worker) ? user_id : memberOf(worker),
      helper_id: memberOf(booking.helper),
      status: isDone ? 'completed' : (offPlan?.status ?? 'pending'),
      skip_reason: offPlan?.skip_reason ?? null,
      started_at: isDone ? days.moment(day, start) : null,
      completed_at: isDone ? days.moment(day, start + minutes) : null,
      invoice_id: isBilled
        ? write(day + 1, client, service, price, {
            service_date: days.date(day),
            due_date: days.date(day + 8),
            ...(paid_at && { status: 'paid', paid_at }),
          })
        : null,
      payment_status: isBilled
        ? paid_at
          ? 'paid'
          : 'invoiced'
        : isDone && booking.seasonOf
          ? 'prepaid'
          : 'unpaid',
      paid_at,
    } as const;
  }

  /**
   * Returns a booking's visits: all visits of a season, or those of a series up to `booking.day`. The database adds the
   * later visits of a series itself. All rows have the same columns, so that one statement can insert them.
   */
  function visitsOf(booking: Booking) {
    const step = booking.frequency ? STEPS[booking.frequency] : 0;
    const { seasonOf, seasonDone = 1 } = booking;
    const before = seasonOf ? seasonDone : step && Math.floor((DAYS_BACK + booking.day) / step);
    const plan = seasonOf ? { id: randomUUID(), end: days.date((seasonOf - before - 1) * step) } : null;
    const ids: string[] = [];
    return Array.from({ length: seasonOf ?? before + 1 }, (_, i) => {
      const added = visit(booking, booking.day + (i - before) * step);
      ids.push(added.id);
      return {
        ...added,
        frequency: booking.frequency,
        recurrence_source_id: ids[i - 1] ?? null,
        visit_number: i + 1,
        seasonal_plan_id: plan?.id ?? null,
        end_on_date: plan?.end ?? null,
      };
    });
  }

  const jobs = BOOKINGS[business.region].flatMap(visitsOf);
  const today = Temporal.PlainDate.from(days.date(0));
  const seasons = demoSeasons(jobs, today).map((unbilled) => {
    const { plan, billingDays } = withBillsSoFar(unbilled);
    const { name } = business.clients.find(({ id }) => id === plan.client_id)!;
    billingDays.forEach((date, i) => {
      const day = today.until(date).days;
      write(day, name, plan.service_type, fromCents(plan.monthly_amount_cents), {
        seasonal_plan_id: plan.id,
        installment_number: i + 1,
        due_date: days.date(day + 14),
        status: 'paid',
        paid_at: days.moment(day + 3, 300),
      });
    });
    return plan;
  });
  for (const { client, work, price } of ACCEPTED_QUOTES[business.region]) {
    write(-4, client, work, price, { type: 'quote', accepted_at: days.moment(-1, 700) });
  }
  for (const { client, work, price } of OPEN_QUOTES[business.region]) {
    write(-1, client, work, price, { type: 'quote', valid_days: 14, valid_until: days.date(13) });
  }
  for (const { client, work, price, visits } of SEASON_OFFERS[business.region]) {
    write(-2, client, work, price * visits, {
      type: 'quote',
      valid_days: 14,
      valid_until: days.date(12),
      quote_meta: offeredSeason(work, price, visits, today.add({ days: 10 })),
    });
  }
  for (const { client, work, price } of INVOICES_WITHOUT_VISIT[business.region]) {
    write(-1, client, work, price, { due_date: days.date(6) });
  }
  invoices.sort((a, b) => a.issue_date!.localeCompare(b.issue_date!));
  return {
    jobs,
    seasons,
    invoices: invoices.map((invoice, i) => ({ ...invoice, invoice_number: 1000 + i })),
  };
}
