import { toCents } from '../../supabase/functions/_shared/money.ts';
import type { Region } from '../region.ts';
import type { NewRow } from '../rows.ts';
import { BOOKINGS } from './bookings.ts';

/** The price list. Each service has the price of its first booking. */
export function demoServices(region: Region, user_id: string): NewRow<'user_services'>[] {
  const bookings = BOOKINGS[region];
  return [...new Set(bookings.map(({ service }) => service))].map((service_name) => {
    const { price, minutes, frequency } = bookings.find(({ service }) => service === service_name)!;
    return {
      user_id,
      service_name,
      default_price: price,
      duration_minutes: minutes,
      default_frequency: frequency,
      is_one_off: !frequency,
    };
  });
}

/** Sunday is a day off. It has hours all the same, as the demo always has a run for today. */
export const demoWeek = (user_id: string): NewRow<'user_schedules'>[] =>
  [0, 1, 2, 3, 4, 5, 6].map((day_of_week) => ({
    user_id,
    day_of_week,
    max_minutes: 480,
    is_active: day_of_week !== 0,
  }));

export const demoPrepaid = (
  region: Region,
  clients: { id: string; user_id: string; name: string }[],
): NewRow<'prepaid_balances'>[] =>
  BOOKINGS[region]
    .filter(({ isPrepaid }) => isPrepaid)
    .map(({ client, service, price }) => {
      const { id: client_id, user_id } = clients.find(({ name }) => name === client)!;
      return {
        user_id,
        client_id,
        service_type: service,
        price_per_visit_cents: toCents(price),
        total_visits: 10,
      };
    });
