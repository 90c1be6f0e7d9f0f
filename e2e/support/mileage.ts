import type { Pool, PoolClient } from 'pg';
import type { Temporal } from 'temporal-polyfill';
import { insertRows } from '../../local/rows.ts';
import { button, leaveAndReturn, sees, sheet } from './fingers.ts';
import type { Phone } from './phone.ts';

/**
 * Sets the Australian rate to 88 cents a kilometre, for the last tax year and this one. The migration has the rates
 * only up to the year in which it was written.
 */
export async function publishMileageRates(db: Pool | PoolClient, today: Temporal.PlainDate): Promise<void> {
  const taxYear = today.month >= 7 ? today.year : today.year - 1;
  await db.query("delete from mileage_rates where country = 'AU'");
  await insertRows(
    db,
    'mileage_rates',
    [taxYear - 1, taxYear].map((year) => ({
      country: 'AU',
      from_date: `${year}-07-01`,
      cents_per_mile: 141.62,
      source_url: 'https://rates.example',
    })),
  );
}

/** The card of a trip, such as "Home → Fay" */
export const tripCard = (phone: Phone, title: string) =>
  phone.getByRole('button').filter({ hasText: title, visible: true });

/** Has the phone record its owner's drives, from the offer on the home screen. */
export async function turnOnRecording(phone: Phone): Promise<void> {
  await button(phone, 'Turn on').tap();
  await button(phone, 'Turn on recording').tap();
  await button(sheet(phone), 'Not now').tap(); // to the phone's battery settings
  await sees(phone, /^Mileage is on\./);
}

/** The user allows this in the phone's settings, and returns to the app. */
export async function allowLocation(phone: Phone, when: 'always' | 'in use'): Promise<void> {
  await phone.setLocation({ isForegroundOnly: when === 'in use' });
  await leaveAndReturn(phone);
}
