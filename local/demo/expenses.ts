import type { RegionSetup } from '../region.ts';
import type { NewRow } from '../rows.ts';
import { saveObject } from '../storage/objects.ts';
import type { Days } from './days.ts';

const SHOPPING = [
  { day: -1, vendor: 'Barton Road Fuel', description: 'Mower fuel', amount: 66, category: 'fuel_equipment' },
  { day: -3, vendor: 'Hillside Hardware', description: 'Trimmer line', amount: 27.5, category: 'supplies' },
  { day: -6, vendor: 'Parrot Mobile', description: 'Phone plan', amount: 55, category: 'phone' },
  { day: -12, vendor: 'Greenline Mowers', description: 'Hedge trimmer', amount: 385, category: 'equipment' },
];

const MAIL = `Thank you for your order!

Blade set  $88.00
Total  $88.00
Includes GST of $8.00

Greenline Mowers`;

const mailPath = (business: string) => `${business}/receipts/blade-set.txt`;

/** What the business bought. In Australia one receipt came by e-mail and waits for a check. */
export function demoExpenses(
  { id: user_id, is_gst_registered }: { id: string; is_gst_registered?: boolean },
  days: Days,
): NewRow<'expenses'>[] {
  const tax = is_gst_registered ? { gst_included: true, gst_code: 'gst' } : {};
  const bought = SHOPPING.map(({ day, ...purchase }) => ({
    ...purchase,
    ...tax,
    user_id,
    category_source: 'user',
    source: 'manual',
    is_capital: purchase.category === 'equipment',
    date_incurred: days.date(day),
  }));
  if (!is_gst_registered) return bought;
  const mailed = {
    ...tax,
    user_id,
    vendor: 'Greenline Mowers',
    description: 'Blade set',
    amount: 88,
    source: 'email',
    email_id: 'demo',
    needs_review: true,
    receipt_url: mailPath(user_id),
    date_incurred: days.date(0),
  };
  return [...bought, mailed];
}

export async function keepDemoReceipt(setup: RegionSetup, business: string): Promise<void> {
  const place = { bucket: 'expense-receipts', name: mailPath(business) };
  const content = { bytes: Buffer.from(MAIL), mimetype: 'text/plain', cacheControl: 'no-cache' };
  await saveObject(setup, {}, place, content);
}
