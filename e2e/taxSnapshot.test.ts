import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import { usualBusiness } from './support/usualBusiness.ts';
import { savedBy } from './support/taxScreen.ts';

const demo = freshDemo();

test('the quarter counts accepted expenses, and its income goes to the accountant', async () => {
  const sam = await usualBusiness(demo);
  const { Sam } = sam.ids;
  await sam.query('update profiles set is_gst_registered = true where id = $1');
  const expense = (amount: number, more = {}) => ({
    user_id: Sam,
    date_incurred: sam.days.date(0),
    description: 'Mower parts',
    amount,
    gst_amount: amount / 11,
    gst_included: true,
    gst_code: 'gst' as const,
    ...more,
  });
  await sam.add('expenses', [expense(66), expense(253), expense(88, { needs_review: true })]);
  await sam.query(
    "update jobs set payment_status = 'paid', paid_at = now() where user_id = $1 and price = 70",
  );

  const phone = await sam.phoneOf('Sam');
  await phone.goto(`${addressOf('app')}/?gallery`);
  await button(phone, 'Tax snapshot').tap();
  const snapshot = sheet(phone);
  await sees(snapshot, '1 Job this period · Gross: $70.00');
  await sees(snapshot, '2 Expenses this period');
  await sees(snapshot, '$290.00');
  await sees(snapshot, '$29.00');

  const lines = (await savedBy(phone, button(snapshot, 'Export income CSV'))).trim().split('\n');
  // The last line names the business and the days.
  expect(lines).toHaveLength(3);
  expect(lines[1]).toContain(',Kim,Mowing,');

  await button(snapshot, /^Reporting period/).tap();
  await snapshot.getByRole('radio', { name: /^Last FY/ }).tap();
  await sees(snapshot, '0 Jobs this period · Gross: $0.00');
});
