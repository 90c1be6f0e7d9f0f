/*
 * Tests the page on which clients, signed in through a mailed link, see their invoices and visits,
 * pay, and start or stop AutoPay. Signing in takes three steps: asking for a link with an e-mail
 * address, opening it, and tapping a button there. The tests then change things from several
 * sides, such as a partner's phone, a second tab, the business or the database, and check that the
 * open pages follow. Regions that fail or stall must not make the page claim that there is
 * nothing.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { openClient } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, leaveAndReturn, sees, sheet } from './support/fingers.ts';
import { invoiceWizard } from './support/invoiceWizard.ts';
import { invoicingBusiness } from './support/invoicingBusiness.ts';
import type { Phone } from './support/phone.ts';
import { askForSiteLink } from './support/siteLink.ts';
import { markAddressTold } from '../tests/support/site.ts';

const demo = freshDemo();

const link = (phone: Phone, name: string | RegExp) => phone.getByRole('link', { name });

async function askForLink(phone: Phone, email: string): Promise<string> {
  // Without this mark the client could sign in but would be told that there is nothing for the
  // address. The last test shows that, by asking for its link directly.
  await markAddressTold(demo.backend, email);
  return askForSiteLink(demo, phone, 'portal', email);
}

async function signIn(phone: Phone, email: string): Promise<void> {
  await phone.goto(await askForLink(phone, email));
  // Opening the link isn't enough; the sign-in happens with this tap. The heading that follows is
  // the name of the business, so callers go on from a page that has loaded.
  await button(phone, 'Sign in').tap();
  await phone.getByRole('heading', { name: 'Sam’s Mowing' }).waitFor();
}

/**
 * Expects the page with the invoices and visits, with AutoPay off, and comes back to it. The final
 * wait proves that the page itself has learned of the change.
 */
async function setAutopayUp(phone: Phone): Promise<void> {
  await button(phone, 'Set up AutoPay').tap();
  await button(phone, 'Save').tap();
  await sees(phone, 'Your AutoPay details are saved');
  await button(phone, 'All your invoices and visits').tap();
  await button(phone, 'Stop AutoPay').waitFor();
}

test('a client pays on the page, and a partner ends AutoPay there, until the business drops the address', async () => {
  const sam = await invoicingBusiness(demo);
  // The query helper fills $1 with the owner's id, so the arguments given here start at $2. Null
  // takes the partner's address away.
  const setPartner = (email: string | null) =>
    sam.query('update clients set cc_email = $3 where user_id = $1 and id = $2', sam.Hal, email);
  await setPartner('pat@clients.example');

  const hal = await demo.newPhone();
  await signIn(hal, 'hal@clients.example');
  await link(hal, /INV-1041/).tap();
  await button(hal, 'Pay Now').tap();
  await button(hal, /^Pay /).tap();
  await sees(hal, /^Paid on/);
  await button(hal, 'All your invoices and visits').tap();
  await link(hal, /INV-1041.*Paid on/).waitFor();
  await setAutopayUp(hal);

  const pat = await demo.newPhone();
  await signIn(pat, 'pat@clients.example');
  await sees(pat, '5 Oak Rd');
  await button(pat, 'Stop AutoPay').tap();
  await sees(sheet(pat), /sends you the invoices, and you pay each one yourself/);
  // The answer to the stopping request gets lost, yet the partner must read that AutoPay has
  // stopped, and see no alert.
  demo.backend.faults.next({ at: 'AU', body: '"stop"' }, 'lost-answer');
  await button(sheet(pat), 'Stop AutoPay').tap();
  await sees(pat, /^You have stopped AutoPay/);
  expect(await pat.getByRole('alert').count()).toBe(0);

  const phone = await sam.phoneOf('Sam');
  await openClient(phone, 'Hal Cook');
  // The business learns who ended AutoPay, and its finished job is now offered as an invoice to
  // send, at $75.00, rather than as a charge.
  await button(phone, 'Resume AutoPay').tap();
  await sees(phone, /^Deactivated by Client/);
  await button(phone, /^HISTORY/).tap();
  await button(phone, /^Hedging, .*To Invoice/).tap();
  await button(invoiceWizard(phone), 'SEND INVOICE · $75.00').waitFor();

  await setAutopayUp(pat);
  // Hal's page was open while Pat set AutoPay up again. It catches up when he comes back to it,
  // without a reload.
  await leaveAndReturn(hal);
  await button(hal, 'Stop AutoPay').waitFor();
  // Pat's page still shows the button from before, so the refusal has to come from the server when
  // it is tapped. A reload then shows that nothing is left for that address, while Hal, on his own
  // address, keeps his access.
  await setPartner(null);
  await button(pat, 'Stop AutoPay').tap();
  await button(sheet(pat), 'Stop AutoPay').tap();
  await sees(pat, /^AutoPay was not stopped/);
  await pat.reload();
  await sees(pat, 'There is nothing for this email address');
  await leaveAndReturn(hal);
  await hal.getByRole('heading', { name: 'Sam’s Mowing' }).waitFor();
});

test('one sign-in holds in all tabs of a browser, and its link lets nobody in again', async () => {
  await invoicingBusiness(demo);
  const asking = await demo.newPhone();
  const mailed = await askForLink(asking, 'hal@clients.example');
  const business = (tab: Page) => tab.getByRole('heading', { name: 'Sam’s Mowing' });
  async function follow(tab: Page): Promise<void> {
    await tab.goto(mailed);
    await tab.getByRole('button', { name: 'Sign in' }).tap();
  }
  // A page of the same browser context shares its cookies and storage with the first tab, as tabs
  // of one browser do.
  const opened = await asking.context().newPage();
  await follow(opened);
  await business(opened).waitFor();
  // The first tab never opened the link. It finds the session when the user returns to it.
  await leaveAndReturn(asking);
  await business(asking).waitFor();
  // Many clients use the link in their mail again.
  await follow(opened);
  await business(opened).waitFor();
  await opened.reload();
  await business(opened).waitFor();

  await opened.getByRole('button', { name: 'Sign out' }).tap();
  // The page shows the sign-out before the browser has forgotten the session.
  const isSignedOut = async () => {
    // Each poll leaves the tab and returns, since that is what makes it look at the session again.
    // Waiting alone would leave the old page standing.
    await leaveAndReturn(asking);
    return asking.getByRole('textbox', { name: 'Email address' }).isVisible();
  };
  await expect.poll(isSignedOut).toBe(true);
  // The very link that worked a moment ago, while the session lasted, must fail now: it was used
  // up by the first sign-in, and what let it through since was the session.
  await follow(opened);
  await opened.getByText('This link has been used or has expired.').waitFor();
  await opened.getByRole('button', { name: 'Get a new link' }).tap();
  await opened.getByRole('textbox', { name: 'Email address' }).waitFor();
});

test('a region that is down passes neither for no business nor for one that is owed nothing', async () => {
  await invoicingBusiness(demo);
  const { faults } = demo.backend;
  const hal = await demo.newPhone();
  await signIn(hal, 'hal@clients.example');
  // Hal's own region is down, so the page knows nothing about him and must say that it couldn't
  // load.
  const home = faults.next({ at: 'AU' }, { status: 503 }, { times: Infinity });
  await hal.reload();
  await sees(hal, /^This page couldn't be loaded/);
  home.release();
  // Now his region answers and the US hangs. The invoice has to appear all the same, together with
  // a note that something may be missing.
  const other = faults.next({ at: 'US' }, 'stall', { times: Infinity });
  await button(hal, 'Retry').tap();
  await link(hal, /INV-1041/).waitFor();
  await button(hal, /something may be missing here/).waitFor();
  other.release();
  // The note is itself the button that asks again. With the US back, it disappears.
  await button(hal, /something may be missing here/).tap();
  await button(hal, /something may be missing here/).waitFor({ state: 'detached' });
  await link(hal, /INV-1041/).press('Enter');
  await button(hal, 'Pay Now').waitFor();
});

test('a client whom the business only texts finds it once they have followed a link of it', async () => {
  const sam = await invoicingBusiness(demo);
  const [invoice] = await sam.query<{ share_token: string }>(
    'select share_token from invoices where user_id = $1 and client_id = $2 and invoice_number = 1041',
    sam.Hal,
  );
  const hal = await demo.newPhone();
  // Asks without marking the address as told, unlike the helper above, so the sign-in succeeds but
  // leads to no business.
  await hal.goto(await askForSiteLink(demo, hal, 'portal', 'hal@clients.example'));
  await button(hal, 'Sign in').tap();
  await sees(hal, 'There is nothing for this email address');
  // Hal is signed in while he opens the invoice by its token. That connects his address with the
  // business, and the page with all invoices then shows it.
  await hal.goto(`${addressOf('app')}/invoice?t=${invoice!.share_token}`);
  await button(hal, 'All your invoices and visits').tap();
  await hal.getByRole('heading', { name: 'Sam’s Mowing' }).waitFor();
});
