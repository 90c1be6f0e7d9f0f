/*
 * Tests the pages that clients reach through a mailed link, without signing in: paying or
 * accepting a document, setting AutoPay up, and what they read when a link or a region fails. The
 * links come from real mails: a draft is put into the database, the server function sends it, and
 * the address is read from the region's outbox. Faults set on single regions show that the page
 * finds the right region by itself and tells an outage from a wrong link. The last test opens no
 * page, but searches the built scripts for syntax that old iPhones can't parse.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { startSession } from '../local/auth/sessions.ts';
import { findUser } from '../local/auth/users.ts';
import { DEMO_DOMAIN } from '../local/demo/businesses.ts';
import type { Region } from '../local/region.ts';
import { insertRows, type Row } from '../local/rows.ts';
import { WEB_APP } from '../local/webApp.ts';
import { aClient, anInvoice } from '../tests/support/records.ts';
import { freshDemo } from './support/demo.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();

const button = (phone: Phone, name: string | RegExp) => phone.getByRole('button', { name });

/** The owner mails a new document to a new client. Answers the link in that mail. */
async function mailedLink(region: Region, login: string, fields: Partial<Row<'invoices'>>): Promise<string> {
  const setup = demo.backend.regions[region];
  // The login is the part before the @ of a demo address, and has to belong to the given region,
  // since the user is looked up in that region's database.
  const user_id = (await findUser(setup.db, 'email', `${login}@${DEMO_DOMAIN}`))!.id;
  const client = aClient({ user_id, name: 'Kit Noble', email: 'kit@clients.example' });
  const invoice = anInvoice({
    user_id,
    client_id: client.id,
    status: 'draft',
    invoice_number: 7001,
    items: [{ description: 'Deck wash', price: 400 }],
    total_amount: 400,
    ...fields,
  });
  await insertRows(setup.db, 'clients', [client]);
  await insertRows(setup.db, 'invoices', [invoice]);
  // The mail goes out through the same function that the app calls, under a session of the owner,
  // so the link is one that the server made.
  await fetch(`${setup.url}/functions/v1/send-invoice-email`, {
    method: 'POST',
    headers: { authorization: `Bearer ${(await startSession(setup, user_id)).access_token}` },
    body: JSON.stringify({ invoiceId: invoice.id }),
  });
  // Takes the first address in the newest entry's text, up to the next white space. A mail can
  // hold further links, such as the one for AutoPay.
  return /http\S+/.exec(setup.outbox.list()[0]!.body)![0];
}

test('a client opens the mailed invoice, pays it and saves it', async () => {
  const link = await mailedLink('AU', 'owner', {});
  const phone = await demo.newPhone();
  await phone.goto(link);
  await phone.getByText('Deck wash').waitFor();
  await button(phone, 'Pay Now').tap();
  await button(phone, /^Pay .*400\.00/).tap();
  await phone.getByText(/^Paid on/).waitFor();
  expect(await button(phone, 'Pay Now').count()).toBe(0);

  // The wait for the download is set up together with the navigation, because a download that
  // began earlier would be missed. The navigation itself need only be committed, not loaded to its
  // end.
  const [saved] = await Promise.all([
    phone.waitForEvent('download'),
    phone.goto(`${link}&dl=1`, { waitUntil: 'commit' }),
  ]);
  expect(saved.suggestedFilename()).toBe('Invoice-INV-7001.pdf');
  await phone.getByText(/^Paid on/).waitFor();
  // The address must have lost its "&dl=1" again, or loading the tab once more would start another
  // download.
  expect(phone.url(), 'the address for when the phone loads the tab again').toBe(link);
});

test('a client sets AutoPay up from the mailed invoice, and reads why the link works no more', async () => {
  // Called for the mail that it sends. The link it answers is the invoice's, while this test needs
  // the setup link from the same mail.
  await mailedLink('AU', 'owner', {});
  const link = /\S+\/setup\?\S+/.exec(demo.backend.regions.AU.outbox.list()[0]!.body)![0];
  const phone = await demo.newPhone();
  await phone.goto(link);
  await button(phone, 'Save').tap();
  await phone.getByText('Your AutoPay details are saved').waitFor();
  // The first save has used the link up, so the same address now has to explain itself instead of
  // showing the form.
  await phone.goto(link);
  await phone.getByText('ask the business for a new link').waitFor();
});

test('a quote from another region opens where a member is signed in, and only what was read is accepted', async () => {
  const link = await mailedLink('UK', 'owner.uk', { type: 'quote' });
  const { faults, regions } = demo.backend;
  const phone = await demo.phoneOf('crew');
  await phone.getByRole('heading', { name: 'My Run' }).waitFor();
  // Leaving the app first ends the requests of the member's own screens, so that the list below
  // holds what the link's page asks for.
  await phone.goto('about:blank');
  const asked: string[] = [];
  phone.on(
    'request',
    (request) => request.resourceType() === 'fetch' && asked.push(new URL(request.url()).pathname),
  );
  // One region doesn't answer for the whole test. The quote is in the UK, and must appear without
  // waiting for the US.
  faults.next({ at: 'US' }, 'stall', { times: Infinity });
  await phone.goto(link);
  await phone.getByText('£400.00').first().waitFor();

  // The amount changes behind the open page, from 400 to 420. Accepting now would agree to a sum
  // that the client hasn't read, so the first tap must be refused and the new amount shown.
  await regions.UK.db.query('update invoices set total_amount = 420 where invoice_number = 7001');
  await button(phone, 'Accept').tap();
  await phone.getByText(/^This quote was just changed/).waitFor();
  await phone.getByText('£420.00').waitFor();
  // This time the answer to the accepting request is lost. The page still has to end at "Accepted
  // on", without an alert.
  faults.next({ at: 'UK', body: '"accept"' }, 'lost-answer');
  await button(phone, 'Accept').tap();
  // Also where the button was: on a long quote, the banner is out of sight.
  await phone
    .getByText(/^Accepted on/)
    .nth(1)
    .waitFor();
  expect(await phone.getByRole('alert').count()).toBe(0);
  // The app sends its log at any time.
  const reads = asked.filter((path) => !path.endsWith('/log-events'));
  // A set, because the same path may be asked for several times, by region or on a retry. Any
  // other path would mean that the member's session had loaded something of its own.
  expect(new Set(reads)).toEqual(new Set(['/functions/v1/invoice-page']));
});

test('a link is called wrong only when every region has said so', async () => {
  const phone = await demo.newPhone();
  // The token is unknown everywhere, but while the US answers 503 nobody can be sure of that. The
  // page may then offer a retry, and may call the link invalid only after the outage.
  const outage = demo.backend.faults.next({ at: 'US' }, { status: 503 }, { times: Infinity });
  await phone.goto(`${addressOf('app')}/invoice?t=unknown`);
  await phone.getByText(/^This page couldn't be loaded/).waitFor();
  outage.release();
  await button(phone, 'Retry').tap();
  await phone.getByText("This link isn't valid").waitFor();
});

test('iPhones that get no iOS 16 can read the script, which may hold no lookbehind', () => {
  const folder = join(WEB_APP, '_expo/static/js/web');
  const scripts = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  // Matches "(?<=" and "(?<!", but not a named group such as "(?<year>". The up to 60 characters
  // on both sides let a failure show where in the script the pattern stands.
  expect(scripts.join().match(/.{0,60}\(\?<[=!].{0,60}/g)).toBeNull();
});
