/*
 * Imports clients from three sources at once, a pasted text, a spreadsheet and a photo of a table,
 * and then undoes it all. The sources overlap on purpose, both with each other and with clients
 * already there, so that merging, updating and a doubtful match all occur. The list of clients is
 * read from the database before the import, after it and after the undo, and the first and last
 * have to agree.
 */
import { expect, test } from 'vitest';
import { addClient, fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import { addListedClients } from './support/listedClients.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();

const PASTED = `Elsie Hart, 3 Oak Rd, 0412 555 301
Ray Moss, 9 Oak Rd, 0412 555 302
Z Young, 30 Elm St`;

/**
 * The empty last field stands for a missing email. Vic is already a client and gains one here, so
 * he counts as updated.
 */
const SPREADSHEET = `Name,Address,Phone,Email
José Núñez,14 Wattle St,0412 555 303,
Elsie Hart,3 Oak Rd,0412 555 301,
Vic Ward,7 Oak Rd,0412 555 201,vic@ward.example`;

const RUN_SHEET = [
  ['Name', 'Address', 'Phone'],
  ['Dora Pike', '21 Elm St', '0412 555 304'],
  ['Ray Moss', '9 Oak Rd', '0412 555 302'],
];

async function photoOf(phone: Phone, table: string[][]): Promise<Buffer> {
  const paper = await phone.context().newPage();
  // The cells and rows are left unclosed, as the HTML parser closes them by itself.
  const rows = table.map((cells) => `<tr><td>${cells.join('<td>')}`).join('');
  await paper.setContent(`<table cellpadding="16" style="font: 26px sans-serif">${rows}</table>`);
  // The page is closed even when the screenshot fails.
  return paper
    .locator('table')
    .screenshot()
    .finally(() => paper.close());
}

async function pick(phone: Phone, label: string, file: { name: string; mimeType: string; buffer: Buffer }) {
  const [chooser] = await Promise.all([phone.waitForEvent('filechooser'), button(phone, label).tap()]);
  await chooser.setFiles(file);
}

test('the owner brings clients along from a text, a spreadsheet and a photo, and takes it back', async () => {
  const sams = await usualBusiness(demo);
  await addListedClients(sams);
  // The pattern keeps names of two words and leaves out those with Hal or Una, so other listed
  // clients do not get in the way. Sorting makes the lists comparable.
  const clients = () =>
    sams.query(
      "select name, email from clients where user_id = $1 and name like '% %' and name !~ 'Hal|Una' order by name",
    );
  const before = await clients();

  const phone = await sams.phoneOf('Sam');
  await fromMenu(phone, 'Clients');
  await addClient(phone, 'Import a list');
  await phone.getByPlaceholder('one client per line').fill(PASTED);
  await button(phone, 'Add to import').tap();
  await phone.getByRole('tab', { name: 'File' }).tap();
  // In Latin-1 each accented letter is a single byte, which is not valid UTF-8 here. The import
  // has to notice the encoding, as José Núñez is expected with his accents below.
  const buffer = Buffer.from(SPREADSHEET, 'latin1');
  await pick(phone, 'Choose a CSV, text or PDF file', { name: 'clients.csv', mimeType: 'text/csv', buffer });
  await phone.getByRole('tab', { name: 'Photo' }).tap();
  const photo = await photoOf(phone, RUN_SHEET);
  await pick(phone, 'From gallery', { name: 'run.png', mimeType: 'image/png', buffer: photo });
  await button(phone, 'Read 3 sources →').tap();
  await button(phone, 'Allow').tap();

  // The sources hold 3 + 3 + 2 = 8 rows. Elsie and Ray appear twice each, which leaves 6.
  await button(phone, 'All 6').waitFor();
  await button(phone, 'Choose for 1 row first').waitFor();
  await phone.getByText('21 Elm St, Enmore').waitFor({ state: 'attached' });
  // Z Young resembles the client Zed Young, and the import waits for a decision. Skipping the row
  // leaves 5 of 6 to import.
  await button(phone, 'Maybe 1').tap();
  await sees(phone, 'Might be your client Zed Young');
  await button(phone, 'Skip').tap();

  // The import succeeds, but its answer is lost.
  demo.backend.faults.next({ path: '/functions/v1/import-clients', body: 'confirm' }, 'lost-answer');
  await button(phone, 'Import 5 clients').tap();
  await sees(phone, 'The connection dropped mid-import');
  // The same import is sent again after it has already succeeded. It must report the first result,
  // not add anyone twice: Dora, Elsie, José and Ray are new, Vic is updated, and Z Young is
  // skipped.
  await button(phone, 'Import 5 clients').tap();
  for (const text of ['4 clients imported', '1 updated', '1 skipped']) await sees(sheet(phone), text);
  expect(await clients()).toEqual([
    ...['Dora Pike', 'Elsie Hart', 'José Núñez', 'Ray Moss'].map((name) => ({ name, email: null })),
    { name: 'Vic Ward', email: 'vic@ward.example' },
    { name: 'Zed Young', email: 'zed@clients.example' },
  ]);
  await phone.getByText('Dora Pike').waitFor({ state: 'attached' }); // in the list below

  await button(phone, 'Undo this import').tap();
  await sees(phone, 'Import undone. New clients removed, updated clients put back.');
  await phone.getByText('Dora Pike').waitFor({ state: 'detached' });
  // Besides removing the four new clients, the undo has to give Vic back the email field he had
  // before.
  expect(await clients()).toEqual(before);
});
