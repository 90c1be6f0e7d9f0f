/*
 * Tests the owner's client list with its search, filters, map, editing and archiving, also without
 * a network and with 2,000 clients. The helpers work on whatever phone the shared variable holds,
 * so a test has to set it before it calls them, and can switch to a colleague's phone by setting
 * it again. Results are checked in the drawn rows and, where it matters what was stored, in the
 * database. Sheets move as they open and close, so helpers wait until these have settled before
 * the next tap.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { addClient, fromMenu, row, rows, search } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import { addListedClients, maxsBusiness, type ListedClients } from './support/listedClients.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();
let sam: UsualBusiness;
let ids: ListedClients;
let phone: Phone;

beforeEach(async () => {
  sam = await usualBusiness(demo);
  ids = await addListedClients(sam);
});

/** The names of the drawn rows, each of which begins with its avatar's letter. */
const listed = () =>
  expect.poll(async () => (await rows(phone).allInnerTexts()).map((text) => text.split('\n')[1]));

/**
 * Expects exactly one row, so it also fails if a client was saved twice. The search stays in place
 * afterwards, and later steps rely on that.
 */
async function find(client: string): Promise<void> {
  await search(phone, client);
  await listed().toEqual([client]);
}

/**
 * Names must match in full here, as a looser match could also find a dialog or field whose name
 * merely contains the words.
 */
const dialog = (name: string) => phone.getByRole('dialog', { name, exact: true });
const field = (name: string) => phone.getByRole('textbox', { name, exact: true });

async function edit(client: string): Promise<void> {
  await find(client);
  await button(row(phone, client), 'Edit').tap();
}

async function save(title: string): Promise<void> {
  await button(dialog(title), 'Save').tap();
  // While the dialog is closing, it can still take a tap that is meant for what lies below it. So
  // this waits until it has gone and the sheets stand still.
  await dialog(title).waitFor({ state: 'detached' });
  await untilSheetsSettled(phone);
}

/** Types as a user does, into whatever has the focus, and picks the first address. */
async function pickAddress(text: string): Promise<void> {
  await field('Enter address...').waitFor();
  await untilSheetsSettled(phone);
  // The keyboard types into whatever has the focus, so letters sent before the field has it would
  // be lost or land elsewhere.
  await field('Enter address...').and(phone.locator(':focus')).waitFor();
  await phone.keyboard.type(text);
  await sees(phone, /^Nearby first/);
  await button(sheet(phone), /Australia$/)
    .first()
    .tap();
  await field('Enter address...').waitFor({ state: 'detached' });
  await untilSheetsSettled(phone);
}

/** The list grows as it is scrolled. The client is at its end, so this scrolls through all rows. */
async function scrollTo(client: string, timeout?: number): Promise<void> {
  // Runs inside the browser, again and again, until it answers true. It can't use variables of the
  // test, so the name is passed in as an argument.
  await phone.waitForFunction(
    (name) => {
      const list = document.querySelector<HTMLElement>('[data-testid=client-list]')!;
      // At the end, scroll position plus visible height equals the full height. The 1 allows for
      // positions that are fractions of a pixel.
      const isThere =
        list.scrollTop + list.clientHeight >= list.scrollHeight - 1 && list.textContent.includes(name);
      // Counts looks in a row at which the client stood at the end, and starts from 0 when one
      // fails. The count is kept on the element because nothing else lasts from one look to the
      // next. It has to reach 6, about half a second at one look in 100 ms.
      const looks = isThere ? Number(list.dataset.looks ?? 0) + 1 : 0;
      list.dataset.looks = String(looks);
      list.scrollTop = list.scrollHeight;
      // The list guesses its length until it has drawn the rows near the end. Then it may be longer.
      return looks > 5;
    },
    client,
    // Scrolling in each frame would leave the list no time to draw rows.
    { timeout, polling: 100 },
  );
}

/**
 * Reads the addresses from the database, the earliest visit first. Archived visits are left out,
 * so an empty list can mean that they were archived, not deleted.
 */
const halsOpenVisits = async () =>
  (
    await sam.query<{ location_address: string }>(
      'select location_address from jobs where user_id = $1 and client_id = $2 and not archived order by scheduled_date',
      ids.Hal,
    )
  ).map((visit) => visit.location_address);

describe('the owner', () => {
  // Runs after the outer setup, which has made the business and its clients. Waiting for an amount
  // makes sure that the finances have loaded too, and not just the names.
  beforeEach(async () => {
    phone = await sam.phoneOf('Sam');
    await fromMenu(phone, 'Clients');
    await sees(row(phone, 'Hal Cook'), '$180.00 owed');
  });

  test('sees who owes, who has AutoPay and who has no e-mail, and finds a client by number', async () => {
    await sees(row(phone, 'Hal Cook'), '2 properties');
    await scrollTo('Zoe'); // while the menu's badge still moves
    await button(phone, 'No email').tap();
    await listed().toEqual(['Una Reid', 'Vic Ward']);
    await row(phone, 'Vic Ward').getByRole('img', { name: 'AutoPay' }).waitFor();

    await button(phone, 'All').tap();
    // Typed without spaces, the number still finds the client whose phone is shown as 0412 555
    // 200.
    await search(phone, '0412555200');
    await listed().toEqual(['Hal Cook']);
    await sees(rows(phone), 'Phone: 0412 555 200');
    await search(phone, 'zzz');
    await sees(phone, 'No clients match "zzz"');
  });

  test('adds a client with an address from the search, and finds her on the map', async () => {
    await addClient(phone, 'Type in the details');
    await enter(field('NAME'), 'Wendy Park');
    await button(phone, /Tap to search address/).tap();
    await pickAddress('12 wat');
    await enter(field('EMAIL'), 'wendy@gmial.com');
    // The misspelt domain is queried when the field loses the focus. Tapping the suggestion
    // replaces the address, and the database must then hold the corrected one.
    await field('EMAIL').blur();
    await button(phone, /Did you mean wendy@gmail.com\?/).tap();
    await save('New Client');
    await find('Wendy Park');
    await sees(rows(phone), /^12 Wattle St, Enmore NSW 2042$/);
    expect(await sam.query("select email from clients where user_id = $1 and name = 'Wendy Park'")).toEqual([
      { email: 'wendy@gmail.com' },
    ]);

    await button(phone, 'Show map').tap();
    // The search for Wendy still applies, so the map counts one match and not the whole list.
    await sees(phone, '1 match on the map');
    await button(phone.getByTestId('map'), 'Wendy Park').tap();
    await button(phone.getByTestId('spot-card'), /^Wendy Park/).tap();
    await button(phone, 'More options').waitFor();
    await phone.getByRole('heading', { name: 'Wendy Park' }).waitFor();

    // The map was left open. After a reload the button must offer to hide it, so the choice has
    // outlasted the page.
    await phone.reload();
    await fromMenu(phone, 'Clients');
    await button(phone, 'Hide map').waitFor();
  });

  test('edits and adds clients without a network, and they arrive once', async () => {
    await phone.setOnline(false);
    await edit('Hal Cook');
    await enter(field('Phone number 1'), '0412 555 299');
    await button(phone, 'Save').tap();
    await sees(phone, 'Client changes saved offline — will sync when signal returns.');
    await addClient(phone, 'Type in the details');
    await enter(field('NAME'), 'Olga Lane');
    await button(phone, 'Save').tap();
    await sees(phone, 'Client saved offline — will sync when signal returns.');

    async function findBoth(): Promise<void> {
      await search(phone, '0412555299');
      await listed().toEqual(['Hal Cook']);
      await find('Olga Lane');
    }
    // A reload drops what the page held in memory. Finding both clients afterwards shows that the
    // phone had stored them.
    await phone.reload();
    await phone.setOnline(false);
    await fromMenu(phone, 'Clients');
    await findBoth();

    // Selects no columns, as the number of rows is what counts. The number is stored without the
    // spaces that were typed.
    const arrived = () =>
      sam.query("select from clients where user_id = $1 and (name = 'Olga Lane' or phone = '0412555299')");
    // Nothing may have reached the server yet, or the wait below would prove nothing about the
    // return of the network.
    expect(await arrived()).toEqual([]);
    await phone.setOnline(true);
    // One row is Hal's with the new number, the other is Olga's. A second Olga would make it
    // three.
    await expect.poll(arrived).toHaveLength(2);
    // The helpers use this variable, so the same search now runs on Ana's phone, which can know
    // the changes from the server alone.
    phone = await sam.phoneOf('Ana');
    await fromMenu(phone, 'Clients');
    await findBoth();
  });

  test('adds, corrects and removes further addresses, and only the visit there moves', async () => {
    await edit('Hal Cook');
    await button(dialog('Edit Client'), 'Add').tap();
    await enter(field('Property name'), 'Shop');
    // The button for the new property's address already reads 12 Elm St. Tapping it opens the
    // address search.
    await button(dialog('Add Property'), /12 Elm St/).tap();
    await pickAddress('9 oak');
    await save('Add Property');
    await button(phone, /^Shop 9 Oak Rd/).waitFor();

    await button(phone, /^Rental/).tap();
    await button(dialog('Edit Property'), /5 Oak Rd/).tap();
    await pickAddress('6 oak');
    // The property's dialog lies above the client's, so it is saved first, and the client's after
    // it.
    await save('Edit Property');
    await save('Edit Client');
    await sees(rows(phone), '3 properties');
    // Only the visit at the rental follows its new address. The one at 12 Elm St stays, and the
    // new shop brings no visit.
    expect(await halsOpenVisits()).toEqual(['6 Oak Rd, Enmore NSW 2042', '12 Elm St']);

    await edit('Hal Cook');
    await button(phone, /^Shop/).tap();
    await button(phone, 'Remove this property').tap();
    await button(phone, 'Remove').tap();
    await button(phone, /^Shop/).waitFor({ state: 'detached' });
    await save('Edit Client');
    await sees(rows(phone), '2 properties');
  });

  test('archives a client with his visits, and restores him without them', async () => {
    await find('Hal Cook');
    await button(rows(phone), /^Hal Cook/).tap();
    await button(phone, 'More options').tap();
    await button(phone, 'Archive Client').tap();
    await sees(phone, 'This client has 2 unpaid invoices');
    await button(phone, 'Archive').tap();
    // The search still holds his name, so the empty list names him.
    await sees(phone, 'No clients match "Hal Cook"');
    expect(await halsOpenVisits()).toEqual([]);

    await button(phone, 'Archived').tap();
    await button(row(phone, 'Hal Cook'), 'Restore').tap();
    // The filter is still on the archived clients, and he leaves that list once he is restored.
    await listed().toEqual([]);
    await button(phone, 'All').tap();
    await listed().toEqual(['Hal Cook']);
    // His visits were archived along with him and stay so; they don't come back with the client.
    expect(await halsOpenVisits()).toEqual([]);
  });
});

test('office staff without the finances see no amounts, and import on the web site', async () => {
  phone = await sam.phoneOf('Ana');
  await fromMenu(phone, 'Clients');
  await sees(row(phone, 'Hal Cook'), '2 properties');
  // Amounts might still be on their way while something loads, and counting none of them would
  // then prove nothing.
  await phone.getByRole('progressbar').waitFor({ state: 'hidden' });
  expect(
    await phone
      .getByText(/ owed$|^Owing$/)
      .filter({ visible: true })
      .count(),
  ).toBe(0);

  // Set on the context, not on the page, because the import opens in a new window that the page's
  // own routes wouldn't cover.
  await phone.context().route('**/import', (route) => route.fulfill({ body: 'Import' }));
  const [page] = await Promise.all([phone.waitForEvent('popup'), addClient(phone, 'Import a list')]);
  await page.waitForURL('**/import');
});

test('2,000 clients can be scrolled, searched and mapped, also offline', async () => {
  phone = await demo.phoneOfUser(await maxsBusiness(demo, sam.tzid), sam.tzid);
  await fromMenu(phone, 'Clients');
  await row(phone, 'Client 0001').waitFor();
  // Three minutes, as the list draws its rows bit by bit on the way down to the last of 2,000.
  await scrollTo('Client 2000', 180_000);
  const last = row(phone, 'Client 2000');
  await last.getByText('Client 2000').tap();
  await button(phone, 'Add property').waitFor();
  // Under the client's page, the row keeps its place in the list.
  await last.waitFor({ state: 'hidden' });
  // A row that was taken out of the layout would have no box. This one is hidden but keeps its
  // size and position.
  expect(await last.boundingBox()).not.toBeNull();
  await button(phone, 'Back').tap();
  await last.waitFor();
  await search(phone, '0412 55 1234');
  await listed().toEqual(['Client 1234']);

  await search(phone, '');
  await button(phone, 'Show map').tap();
  await sees(phone, '8 clients have no map location');
  const pins = phone.getByTestId('map').getByRole('button');
  await expect.poll(() => pins.count()).toBeGreaterThan(20);
  expect(await button(phone.getByTestId('map'), 'Client 0009').count()).toBe(0);

  await phone.setOnline(false);
  await fromMenu(phone, 'Calendar');
  // Makes sure that the list has really been left, so that coming back has to load it anew, now
  // without a network.
  await phone.getByTestId('client-list').waitFor({ state: 'hidden' });
  await fromMenu(phone, 'Clients');
  await sees(phone, 'Could not load clients.');
  await sees(phone, '8 clients have no map location');
  await search(phone, 'Client');
  // The word is in the name of all 2,000 clients, and 8 of them have no place on the map: 2,000 -
  // 8 = 1,992.
  await sees(phone, '1992 matches on the map');
});
