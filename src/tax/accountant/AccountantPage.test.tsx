/*
 * Plays an accountant's visit to the page against a test backend with several regions, as one long
 * test whose steps build on each other. The setup signs the accountant in to US, AU and UK, and
 * links one business with a client and an invoice in AU and another in UK. The page is then led
 * through a choice of books, browser history, an outage, missing crew pay, a cut connection, a
 * revoked link and a lost sign-in. A `visibilitychange` event stands for looking at the page
 * again. The order matters, as later steps need the books and the tab that earlier ones left open.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aClient, anInvoice } from '../../../tests/support/records';
import '../../../tests/support/screens';
import { signInOnSite } from '../../../tests/support/site';
import { findAndPress, press } from '../../../tests/support/taps';
import { getBusinessToday } from '@/core/businessDay';
import { getCachedTzid } from '@/core/identity';
import { pause } from '@/core/net';
import { storage } from '@/platform/storage';
import { businessDayOf } from '../../../supabase/functions/_shared/businessDay';
import { AccountantPage } from './AccountantPage';

const backend = freshBackend();
afterEach(cleanup);

const email = 'pat@books.example';
// These businesses have no name or time zone. `name` is their owner's.
const SHOPS = [
  { region: 'AU', name: 'Gum Mowing', id: people.owner.id, country: 'AU', client: 'Abe' },
  { region: 'UK', name: 'Ash Gardens', id: people.stranger.id, country: 'GB', client: 'Ida' },
] as const;

test('the books of all regions stand in one list, each as its own business counts, until one is closed', async () => {
  // The loop below links no business in US. The sign-in still matters there, so that this region
  // can answer with an empty list instead of refusing.
  await signInOnSite(backend, email, 'US', 'session');
  for (const { region, name, id, country, client } of SHOPS) {
    await signInOnSite(backend, email, region, 'session');
    const { db } = backend.regions[region];
    const naming = `update profiles set business_name = null, full_name = $2, tzid = 'UTC', country = $3 where id = $1`;
    await db.query(naming, [id, name, country]);
    await db.query('insert into accountant_links (user_id, accountant_email) values ($1, $2)', [id, email]);
    const row = aClient({ user_id: id, name: client });
    await backend.insert('clients', [row], region);
    // Taken from the country alone, so that the invoice is dated today where the business is,
    // whatever the zone of the machine that runs the test.
    const issue_date = businessDayOf({ tzid: null, country });
    const invoice = anInvoice({ user_id: id, client_id: row.id, issue_date, total_amount: 120 });
    await backend.insert('invoices', [invoice], region);
  }
  await storage.set('tavrel_site_session', 'session');
  render(<AccountantPage query={new URLSearchParams()} />);

  const openInvoices = async () => fireEvent.click(await screen.findByRole('tab', { name: 'Invoices' }));
  // With two books and no business named in the address, none opens by itself. The pattern leaves
  // the end open because the row also shows the country.
  await findAndPress(/^Ash Gardens/);
  await openInvoices();
  await screen.findByText('Ida');
  screen.getByText('£120.00');
  // The profile says 'UTC', but the zone that counts is that of the country, GB.
  expect(getCachedTzid()).toBe('Europe/London');

  press('Other businesses');
  await findAndPress(/^Gum Mowing/);
  await openInvoices();
  await screen.findByText('Abe');
  screen.getByText('$120.00');
  // Ida is a client of the other business: seeing her here would mean that its data had outlived
  // the switch.
  expect(screen.queryByText('Ida')).toBeNull();

  // Back leads to the address without a business, and forward to the one with Gum Mowing's id,
  // from which the page opens the books again. They start on the report tab, so the invoices need
  // another press.
  history.back();
  await screen.findByRole('button', { name: /^Ash Gardens/ });
  history.forward();
  await openInvoices();
  await screen.findByText('Abe');

  // Books stay open while their region is down.
  backend.faults.reset();
  const outage = backend.faults.next({ at: 'AU' }, { status: 503 }, { times: Infinity });
  document.dispatchEvent(new Event('visibilitychange'));
  const asked = () => backend.faults.requests({ path: '/rest/v1/rpc/books_to_read' });
  // One request goes to each region: those of the two shops and US, so 2 + 1 = 3.
  await waitFor(() => expect(asked()).toHaveLength(SHOPS.length + 1));
  // Nothing announces that books stayed open. The pause leaves time for a wrongful closing to show
  // before the next check.
  await act(() => pause(200));
  screen.getByText('Abe');
  outage.release();

  // A new invoice shows once the page is looked at again.
  await backend.insert('invoices', [anInvoice({ issue_date: getBusinessToday(), total_amount: 75 })]);
  document.dispatchEvent(new Event('visibilitychange'));
  await screen.findByText('$75.00');

  // Without the crew's pay, the profit is incomplete, so there is a retry.
  fireEvent.click(screen.getByRole('tab', { name: 'Report' }));
  // Unlike the outages with `times: Infinity`, this one isn't released: the Retry below already
  // gets the full report.
  backend.faults.next({ path: '/functions/v1/books-crew-pay' }, { status: 503 });
  document.dispatchEvent(new Event('visibilitychange'));
  await screen.findByText('Net profit (incomplete)');
  await findAndPress(/^Couldn't load the full report.*Retry$/);
  await screen.findByText('Net profit (before income tax)');

  // Without a connection, the figures stay, also after another try.
  const cut = backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  document.dispatchEvent(new Event('visibilitychange'));
  await screen.findByRole('button', { name: /Retry$/ });
  // Counted first, to prove that Retry really asks again. Otherwise the unchanged figures below
  // could also mean that the button did nothing.
  const before = backend.faults.requests({ at: 'AU' }).length;
  press(/Retry$/);
  await waitFor(() => expect(backend.faults.requests({ at: 'AU' }).length).toBeGreaterThan(before));
  await act(() => pause(200));
  screen.getByText('Net profit (before income tax)');
  cut.release();

  await backend.regions.AU.db.query('update accountant_links set revoked_at = now()');
  // Choosing another period loads the report anew. The refusal of that load makes the page look
  // for the books again, without a `visibilitychange`.
  press(/^Period/);
  fireEvent.click(await screen.findByRole('radio', { name: 'Last year' }));
  await screen.findByText('Gum Mowing no longer shares its books with you.');
  expect(screen.queryByRole('button', { name: /^Gum Mowing/ })).toBeNull();
  // Although one business is left, it doesn't open at once: the closed books still count as the
  // choice, so the list appears with the notice.
  screen.getByRole('button', { name: /^Ash Gardens/ });

  // A region that was down at the sign-in doesn't know the accountant until the next sign-in.
  await backend.regions.US.db.query('delete from site_keys');
  document.dispatchEvent(new Event('visibilitychange'));
  await findAndPress(/Sign in again$/);
  await screen.findByRole('textbox', { name: 'Email address' });
});
