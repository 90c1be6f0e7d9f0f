/*
 * Sets up a business in the US region for journeys in which the client bears the card fees. The
 * account is created first, because its id owns the rows that one transaction then inserts. What
 * it returns signs a phone in as the owner or reads back what a journey has stored.
 */
import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness } from '../../local/demo/createBusiness.ts';
import { daysAround } from '../../local/demo/days.ts';
import { insertRows } from '../../local/rows.ts';
import { aClient, morningZone } from './business.ts';
import type { Demo } from './demo.ts';

const LEE = { full_name: 'Lee', email: 'lee@lees.example', role: 'admin' } as const;

/** An American owner who takes cards and passes the fees on to clients. Pam has a visit in three days. */
export async function cardFeesBusiness(demo: Demo) {
  const setup = demo.backend.regions.US;
  const tzid = morningZone();
  const days = daysAround(Temporal.Now.plainDateISO(tzid), tzid);
  const [Lee] = (await createAccounts(setup, [LEE], DEMO_PASSWORD)) as [string];
  // Passing on the fees is set at three levels: here for the client, below as the business's
  // default and on the visit itself.
  const Pam = { ...aClient(Lee, 'Pam', 0), pass_fees: true };

  // The client goes in before the visit that refers to her, and a failure leaves none of these
  // rows behind.
  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Lee’s Lawns',
        country: 'US',
        tzid,
        invoice_setup_complete: true,
        stripe_account_id: 'acct_lee',
        stripe_platform: 'us',
        stripe_onboarded: true,
        default_pass_fees: true,
      },
      [{ ...LEE, id: Lee, created_at: days.moment(-90, 0) }],
    );
    await insertRows(tx, 'clients', [Pam]);
    await insertRows(tx, 'jobs', [
      {
        user_id: Lee,
        client_id: Pam.id,
        service_type: 'Mowing',
        price: 60,
        scheduled_date: days.date(3),
        assigned_to: Lee,
        pass_fees_to_client: true,
      },
    ]);
  });

  return {
    email: LEE.email,
    // The phone gets the zone that the dates were counted in, so both agree on which day is today.
    phone: () => demo.phoneOfUser(Lee, tzid, 'US'),
    /** The first row of a query, in which `$1` is the business. */
    find: async (sql: string) => (await setup.db.query(sql, [Lee])).rows[0],
  };
}
