import { Temporal } from 'temporal-polyfill';
import { ownedBy } from './business.ts';
import { button, sheet } from './fingers.ts';
import type { Phone } from './phone.ts';
import type { UsualBusiness } from './usualBusiness.ts';

/** Days of the week before last, from its Monday on, as `days` counts them. */
const weekBeforeLast = ({ days }: UsualBusiness) => {
  const monday = 1 - Temporal.PlainDate.from(days.date(0)).dayOfWeek - 14;
  return [0, 1, 2, 3, 4, 5, 6].map((day) => monday + day);
};

/** Tom's work of that week: a whole shift, one that he never ended, and a day on which he didn't clock in. */
export async function addCrewWeek(sam: UsualBusiness): Promise<void> {
  const [monday, tuesday, wednesday] = weekBeforeLast(sam) as [number, number, number];
  const { Sam, Tom } = sam.ids;
  const shift = (day: number, minutes?: number) => ({
    business_id: Sam,
    user_id: Tom,
    scheduled_date: sam.days.date(day),
    clock_in: sam.days.moment(day, 0),
    clock_out: minutes ? sam.days.moment(day, minutes) : null,
    source: 'crew' as const,
  });
  const job = (day: number, start: number, end: number, duration_minutes: number) => ({
    client_id: sam.clientId('Nora'),
    service_type: 'Mowing',
    price: 60,
    duration_minutes,
    scheduled_date: sam.days.date(day),
    assigned_to: Tom,
    status: 'completed' as const,
    payment_status: 'paid' as const,
    started_at: sam.days.moment(day, start),
    completed_at: sam.days.moment(day, end),
  });
  await sam.add('time_entries', [shift(monday, 480), shift(tuesday)]);
  await sam.add(
    'jobs',
    ownedBy(Sam, [
      job(monday, 60, 120, 45),
      job(tuesday, 60, 210, 120),
      job(wednesday, 120, 180, 30),
      job(wednesday, 210, 270, 30),
    ]),
  );
}

/** Opens that week by the menu's entry "Timesheets" or "My hours". */
export async function openCrewWeek(phone: Phone, entry: string | RegExp): Promise<void> {
  await button(phone, /^Menu/).tap();
  await button(sheet(phone), entry).tap();
  await button(phone, 'Last Week').tap();
  await button(phone, 'Previous week').tap();
}
