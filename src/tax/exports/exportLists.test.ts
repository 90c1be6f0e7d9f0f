/*
 * Runs the client and invoice exports from a test database to the shared file and compares the
 * text exactly. Only the share step is mocked: the export writes its file, and `shared` reads it
 * back from the path that was passed to `shareFile`. Other tests feed a client file to the import,
 * check what counts as received after refunds, and check that a failed or empty export shows a
 * message and shares nothing.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedTzid } from '@/core/identity';
import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';
import { freshBackend } from '../../../tests/support/backend';
import { setClock } from '../../../tests/support/clock';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { aClient, anInvoice } from '../../../tests/support/records';
import { entriesIn } from '../../../supabase/functions/import-clients/reading/entries';
import { exportDataAsCSV, exportInvoicesAsCSV } from './exportLists';

// Vitest hoists this above the imports, so the export code gets the mock as well.
vi.mock('@/platform/share', () => ({ shareFile: vi.fn(async () => 'shared') }));

const backend = freshBackend();
const phone = freshPhone(backend);
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);

beforeEach(async () => {
  // `cascade` also empties the tables that refer to these two, such as the refunds.
  await sql('truncate clients, invoices cascade');
  // In UTC this is still 22:00 on 19 November. The 20th in the filenames therefore shows that the
  // business's day is used, not the UTC one.
  setClock('2026-11-20T09:00[Australia/Sydney]');
  setCachedTzid('Australia/Sydney');
  // Clears the recorded calls but keeps the implementation, so `lastCall` can't come from an
  // earlier test.
  vi.mocked(shareFile).mockClear();
});

/**
 * Fails if nothing was shared, as there is then no last call to take the path from.
 */
async function shared(): Promise<[path: string, text: string]> {
  const [path] = vi.mocked(shareFile).mock.lastCall!;
  return [path, await files.read(path)];
}

test('all active clients by name, with nothing that a spreadsheet would run', async () => {
  const created_at = '2026-11-19T22:30:00Z';
  // The name and phone begin with characters that start a formula, so an apostrophe is put before
  // them. Quotes in the notes are doubled, and the line break stays inside the quoted cell.
  const bo = aClient({ name: '=Bo', phone: '+61 400', notes: 'Says "hi"\nat the gate', created_at });
  // The tab before the email is expected to be gone from the file.
  const al = aClient({ name: 'Al', email: '\tal@x.example', created_at });
  // Al goes in first but comes out second, so the order must come from the sort: "=" precedes
  // letters.
  await backend.insert('clients', [al, bo, aClient({ archived: true })]);
  await exportDataAsCSV();
  expect(await shared()).toEqual([
    'documents/Tavrel_Clients_2026-11-20.csv',
    'ID,Name,Address,Phone,Email,Notes,Date Added\n' +
      `"${bo.id}","'=Bo","","'+61 400","","Says ""hi""\nat the gate",2026-11-20\n` +
      `"${al.id}","Al","","","al@x.example","",2026-11-20\n`,
  ]);
});

test('the import reads the same clients from the file', async () => {
  // The values hold what the export has to alter or quote: a leading "=", "+" or "-", commas,
  // quotes and line breaks. The import must undo the added apostrophes; it joins the two lines of
  // notes with a comma.
  const bo = { name: '=Bo & Co', phone: '+61 400 111 222', email: 'bo@x.example', notes: '- dog\n- gate 12' };
  const jim = { name: 'Jim "Jo" O’Brien, Jr', phone: '0412 555 301', email: null, notes: null };
  const address_text = '3 Oak Rd, Enmore NSW 2042';
  await backend.insert('clients', [aClient({ ...bo, address_text }), aClient({ ...jim, address_text })]);
  await exportDataAsCSV();
  expect(entriesIn((await shared())[1], 'AU')).toMatchObject([
    { name: bo.name, phones: ['+61400111222'], emails: [bo.email], notes: ['- dog, - gate 12'] },
    { name: jim.name, phones: ['0412555301'], emails: [], notes: [] },
  ]);
});

test('a long list is whole', async () => {
  // All the names are equal, so only the ids can order these rows and tell them apart.
  await sql(`insert into clients (user_id, name) select $1, 'Kim' from generate_series(1, 10001)`, [
    people.owner.id,
  ]);
  await exportDataAsCSV();
  // Drops the header and the empty text after the final newline. Each remaining line includes an
  // id, so the set's size counts distinct clients and would reveal a row that was skipped or
  // repeated between pages.
  const ids = (await shared())[1].split('\n').slice(1, -1);
  expect(new Set(ids).size).toBe(10_001);
});

test('invoices for the accountant, with tax, fee and payment', async () => {
  // The apostrophe, the spaces and the ampersand each become an underscore in the filename, hence
  // three in a row before "Co".
  await sql(`update profiles set business_name = 'Olive’s Lawn & Co' where id = $1`, [people.owner.id]);
  const client = aClient({ name: 'Ada' });
  await backend.insert('clients', [client]);
  await backend.insert('invoices', [
    anInvoice({
      client_id: client.id,
      invoice_number: 7,
      status: 'paid',
      // Written in June, and sent in July
      created_at: '2026-06-28T00:00:00Z',
      issue_date: '2026-07-03',
      due_date: '2026-07-10',
      items: [{ description: ' Mowing ' }, { description: '' }, { description: 'Hedging' }],
      total_amount: 110,
      gst_amount: 10,
      secondary_tax_amount: null,
      stripe_fee: 2.05,
      net_amount: null,
      stripe_payment_intent_id: 'pi_1',
    }),
    anInvoice({
      client_id: null,
      invoice_number: 8,
      created_at: '2026-11-03T00:00:00Z',
      issue_date: '2026-11-03',
      due_date: null,
      items: null,
      total_amount: 62.36,
      gst_amount: 0,
      // A client who pays online pays the fee on top.
      fees_passed: true,
      stripe_fee: 2.36,
      net_amount: 60,
    }),
    anInvoice({
      client_id: client.id,
      invoice_number: 9,
      status: 'paid',
      created_at: '2026-11-04T00:00:00Z',
      issue_date: null,
      due_date: null,
      items: [{ description: 'Weeding' }],
      total_amount: 103,
      gst_amount: 0,
      // The client paid by transfer, but included the card fee.
      fees_passed: true,
      stripe_fee: 0,
      net_amount: 100,
    }),
    anInvoice({ status: 'void' }),
    anInvoice({ type: 'quote' }),
  ]);
  await exportInvoicesAsCSV();
  // The newest `created_at` comes first, though invoice 7 shows its issue date and 9, which has
  // none, its creation date. Unpaid invoice 8 is listed at 60.00, without the 2.36 fee that is
  // only charged online. Invoice 9 is paid, so it keeps the full 103.00 that came in.
  expect(await shared()).toEqual([
    'documents/Tavrel_Invoices_Olive_s_Lawn___Co_2026-11-20.csv',
    'Invoice #,Date Issued,Due Date,Client Name,Description,Status,Gross (Inc GST),GST Portion,Net (Ex GST),' +
      'Stripe Fee,Net Received,Payment Method,Stripe Ref\n' +
      '"9",2026-11-04,,"Ada","Weeding","PAID",103.00,0.00,103.00,0.00,103.00,"MANUAL",""\n' +
      '"8",2026-11-03,,"Unknown Client","","SENT",60.00,0.00,60.00,0.00,0.00,"MANUAL",""\n' +
      '"7",2026-07-03,2026-07-10,"Ada","Mowing + Hedging","PAID",110.00,10.00,100.00,2.05,107.95,"STRIPE","pi_1"\n',
  ]);
});

// Each refund is an amount, the fee given back and a status; the last text is the fee and the net
// received. For the partial refund, the fee is 2 - 0.50 = 1.50 and the rest 110 - 1.50 - 30 =
// 78.50. A full refund leaves -2.00, as the fee was not returned. The last case expects the same
// with no refund on record.
test.each([
  ['sent: its fee is an estimate', { status: 'sent' }, [], '0.00,0.00'],
  ['with a debit under way', { status: 'processing' }, [], '0.00,0.00'],
  ['disputed, before the bank has decided', { status: 'disputed' }, [], '2.00,108.00'],
  ['refunded in part', { status: 'paid' }, [[30, 0.5, 'succeeded']], '1.50,78.50'],
  ['whose refund has failed', { status: 'paid' }, [[110, 0, 'failed']], '2.00,108.00'],
  ['refunded, but for the fee', { status: 'refunded' }, [[110, 0, 'succeeded']], '2.00,-2.00'],
  ['refunded before refunds were recorded', { status: 'refunded' }, [], '2.00,-2.00'],
] as const)('of an invoice %s, only what came in is received', async (_case, fields, refunds, expected) => {
  const invoice = anInvoice({ ...fields, total_amount: 110, net_amount: 108, stripe_fee: 2 });
  await backend.insert('invoices', [invoice]);
  // Refunds refer to the invoice by id, so they are added after it.
  for (const refund of refunds)
    await sql(
      `insert into invoice_refunds (user_id, invoice_id, amount, fee_reversal, status) values ($1, $2, $3, $4, $5)`,
      [people.owner.id, invoice.id, ...refund],
    );
  await exportInvoicesAsCSV();
  // Takes the first row after the header and its cells 9 and 10, counted from 0: the fee and the
  // net received. Splitting on commas works only while no earlier cell contains one.
  expect((await shared())[1].split('\n')[1]!.split(',').slice(9, 11).join()).toBe(expected);
});

test.each([
  ['no invoices', undefined, 'No invoices found to export.'],
  ['a backend that refuses', { path: '/rest/v1/invoices' }, 'Export Failed'],
])('%s: a message, and no file', async (_case, broken, message) => {
  // The fault has to be set before the export starts, as it applies to a coming request. The case
  // without one relies on the emptied tables.
  if (broken) backend.faults.next(broken, { status: 500, body: {} });
  await exportInvoicesAsCSV();
  // Compares the whole list, so a second message would fail the test too.
  expect(phone.toasts).toEqual([message]);
  expect(shareFile).not.toHaveBeenCalled();
});
