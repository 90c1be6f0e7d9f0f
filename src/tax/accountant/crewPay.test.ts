/*
 * Loads one business's tax report twice, as its owner and as an accountant, and compares the two
 * profit statements. The owner's load gets no reader for the crew pay, while the accountant's gets
 * `crewPayReader`, which asks the server. The sums must agree, and the accountant's crew part must
 * not tell who worked, how long or for how much. The owner's load has to come first, because
 * entering as the accountant changes the identity that the app's loaders use.
 */
import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { setCachedRole } from '@/core/identity';
import { enterAsAccountant, signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aJob, anExpense, anInvoice } from '../../../tests/support/records';
import { signInOnSite } from '../../../tests/support/site';
import { fetchReportProfile, loadTaxReport, type ReportRequest } from '../loader';
import { profitAndLossOf } from '../pnl/statement';
import { crewPayReader } from './crewPay';

const backend = freshBackend();
const businessId = people.owner.id;

test('an accountant reads the same profit as the owner, without anybody’s name, hours or pay', async () => {
  const { db, url } = backend.regions.AU;
  await db.query(
    `update profiles set tzid = 'Australia/Sydney', country = 'AU', is_gst_registered = true where id = $1`,
    [businessId],
  );
  const { office, crew, switchedOff } = people;
  for (const [{ id }, name, rate] of [
    [office, 'Omar', 41.35],
    [crew, 'Cora', 33.33],
    [switchedOff, 'Sol', null],
  ] as const) {
    const member = 'update business_members set display_name = $2, hourly_rate = $3 where user_id = $1';
    await db.query(member, [id, name, rate]);
  }
  // The times are in UTC. Sydney is ten hours ahead in July and August, so a shift from 00:00 to
  // 08:00 is 10:00 to 18:00 there and stays on the same day.
  const shift = (user_id: string, day: string, end = '08:00') => ({
    business_id: businessId,
    user_id,
    scheduled_date: day,
    clock_in: `${day}T00:00:00Z`,
    clock_out: `${day}T${end}:00Z`,
  });
  await backend.insert('time_entries', [
    shift(office.id, '2025-07-01'),
    shift(office.id, '2025-08-01'),
    shift(crew.id, '2025-07-01', '07:25'),
    shift(crew.id, '2025-08-01'),
    shift(switchedOff.id, '2025-07-01'),
  ]);
  const paid = { paid_at: '2025-08-01T00:00:00Z' };
  // Looks paid by itself. What keeps its 70 out of the income is the job below, whose payment is
  // still processing.
  const invoice = anInvoice({ status: 'paid', total_amount: 70, ...paid });
  await backend.insert('invoices', [invoice]);
  await backend.insert('jobs', [
    aJob({ status: 'completed', payment_status: 'paid', price: 2200, ...paid }),
    // Doesn't count, and neither does its invoice.
    aJob({ status: 'completed', payment_status: 'processing', price: 70, invoice_id: invoice.id }),
  ]);
  await backend.insert('expenses', [
    anExpense({ category: 'contract_labor', amount: 55, gst_amount: 5, date_incurred: '2025-07-15' }),
    anExpense({
      category: 'wages',
      description: 'Wages Cora',
      amount: 300,
      gst_code: 'excluded',
      date_incurred: '2025-08-31',
    }),
  ]);
  await signInApp(backend, 'owner');
  setCachedRole('admin');
  const profile = await fetchReportProfile(businessId);
  const days = { startKey: '2025-07-01', endKey: '2026-06-30' };
  // The two loads differ in `crewOf` alone, so a difference in the sums can't come from the days
  // or the profile.
  const load = async (crewOf?: ReportRequest['crewOf']) =>
    (await loadTaxReport({ businessId, profile, ...days, includeCrew: true, crewOf }))!;
  const owners = await load();
  await enterAsAccountant(backend, businessId);
  const { 'x-site-session': session } = await signInOnSite(backend, 'pat@books.example');
  const accountants = await load(crewPayReader(url, session));
  // Searches the names of fields as well as the values, so even an empty list of hours or months
  // would fail.
  expect(JSON.stringify(accountants.crew)).not.toMatch(/Omar|Cora|Sol|hours|months/);

  // Without the estimate, 2000 of income before GST less 50 for contract labour and 300 for wages
  // is 1650. The estimate adds Omar's two shifts, 2 × 8 × 41.35 = 661.60, and Cora's 7 h 25 min in
  // July, 247.20, less the 50 already booked that month: 858.80, which leaves 791.20. Cora's
  // 266.64 for August adds nothing, as the 300 of wages in her name cover it.
  for (const [isEstimateCounted, netProfit] of [
    [true, 791.2],
    [false, 1650],
  ] as const) {
    const { crew: ownersCrew, ...ownersSums } = profitAndLossOf(owners, profile, isEstimateCounted);
    // The crew part is compared separately, since it may differ: no members, and one empty name
    // for Sol, who has no rate. His entry still counts, but doesn't say who he is.
    const { crew, ...sums } = profitAndLossOf(accountants, profile, isEstimateCounted);
    expect(sums).toEqual(ownersSums);
    expect(sums.netProfit).toBe(netProfit);
    expect(crew).toEqual({ ...ownersCrew, members: [], missingRateNames: [''] });
  }
});
