import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../db.ts';
import type { RegionSetup } from '../region.ts';
import { sharedSender } from '../outside/sms.ts';
import { insertRows } from '../rows.ts';
import { businesses, DEMO_ACCOUNTANT, DEMO_PASSWORD } from './businesses.ts';
import { demoAuthorities, demoClients } from './clients.ts';
import { createAccounts, createBusiness } from './createBusiness.ts';
import { daysAround } from './days.ts';
import { demoExpenses, keepDemoReceipt } from './expenses.ts';
import { askForHours, demoHours, demoTimeLogs } from './hours.ts';
import { demoNews } from './news.ts';
import { demoPrepaid, demoServices, demoWeek } from './offer.ts';
import { demoWork } from './work.ts';

const COLORS = ['#378add', '#7f77dd', '#1d9e75', '#d85a30'];
/** Money that the card processor hasn't paid out yet. */
const BALANCE_CENTS = 41_250;

/**
 * Creates the region's demo business for the day of `now`, unless it was created on that day already. An older one is
 * replaced. Other accounts aren't touched.
 */
export async function loadDemo(setup: RegionSetup, now = Temporal.Now.instant()): Promise<void> {
  const { business, people, vehicle } = businesses[setup.region];
  const ids = await createAccounts(setup, people, DEMO_PASSWORD);
  const [businessId] = ids as [string];
  const dayOf = (instant: Temporal.Instant) => instant.toZonedDateTimeISO(business.tzid).toPlainDate();
  const today = dayOf(now);

  await inTransaction(setup.db, async (tx) => {
    const { rows } = await tx.query<{ loaded: Date }>(
      'select created_at as loaded from profiles where id = $1',
      [businessId],
    );
    if (rows[0] && dayOf(Temporal.Instant.fromEpochMilliseconds(rows[0].loaded.getTime())).equals(today))
      return;

    await tx.query('delete from profiles where id = any($1)', [ids]);
    await tx.query(
      `insert into feature_flags values ('autotimer', true), ('autotimer_exit_proof', true) on conflict do nothing`,
    );
    const news = demoNews(now);
    await tx.query('delete from app_updates where id = any($1)', [news.map(({ id }) => id)]);
    await insertRows(tx, 'app_updates', news);
    const members = people.map((person, i) => ({
      ...person,
      id: ids[i]!,
      color: COLORS[i],
      created_at: now.subtract({ hours: people.length - i }).toString(), // teams are listed in the order of joining
    }));
    await createBusiness(tx, { ...business, created_at: now.toString() }, members);
    await insertRows(tx, 'user_services', demoServices(setup.region, businessId));
    await insertRows(tx, 'user_schedules', demoWeek(businessId));
    if (setup.region === 'AU') await insertRows(tx, 'sms_senders', [sharedSender(businessId, 'AU')]);
    await insertRows(tx, 'accountant_links', [
      { user_id: businessId, accountant_email: DEMO_ACCOUNTANT, mailed_at: now.toString() },
    ]);
    const clients = demoClients(setup.region, businessId);
    await insertRows(tx, 'clients', clients);
    await tx.query(
      `insert into told_addresses (user_id, email)
         select user_id, lower(address) from clients, unnest(array[email, cc_email]) address
         where user_id = $1 and address is not null`,
      [businessId],
    );
    await insertRows(tx, 'payment_authorities', demoAuthorities(clients));

    const days = daysAround(today, business.tzid);
    const { region } = setup;
    const work = demoWork({ ...business, id: businessId, region, clients, members }, days);
    // A season and its first visit refer to each other.
    await tx.query('set constraints all deferred');
    await insertRows(tx, 'seasonal_plans', work.seasons);
    await insertRows(tx, 'invoices', work.invoices);
    await insertRows(tx, 'jobs', work.jobs);
    await insertRows(tx, 'prepaid_balances', demoPrepaid(region, clients));
    const shifts = demoHours(businessId, members, work.jobs, days);
    await insertRows(tx, 'time_entries', shifts);
    await askForHours(tx, shifts, days);
    await insertRows(tx, 'expenses', demoExpenses({ ...business, id: businessId }, days));
    await insertRows(tx, 'job_time_logs', demoTimeLogs(work.jobs, days));
    if (vehicle) await insertRows(tx, 'vehicles', [{ ...vehicle, user_id: businessId, is_default: true }]);
    if (business.stripe_account_id)
      setup.cards.accounts.setBalance(business.stripe_account_id, BALANCE_CENTS);
  });
  if (business.is_gst_registered) await keepDemoReceipt(setup, businessId);
}
