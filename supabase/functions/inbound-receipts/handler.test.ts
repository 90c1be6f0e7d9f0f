import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { type IncomingMail, sendToUs } from '../../../local/outside/incomingMail.ts';
import { completion } from '../../../local/outside/model.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { runServerJob } from '../../../tests/support/billing.ts';
import { MAIL_SERVICE } from '../../../tests/support/mail.ts';
import { agreeToModel } from '../../../tests/support/functions.ts';
import { people } from '../../../tests/support/people.ts';
import { anExpense } from '../../../tests/support/records.ts';

const backend = freshBackend();
const sql = (query: string, ...values: unknown[]) => backend.regions.AU.db.query(query, values);
const photo = readFileSync(join(import.meta.dirname, '../extract-receipt/samples/receipt.jpg'));

beforeAll(() =>
  sql(
    `update profiles set country = 'AU', tzid = 'Australia/Sydney', is_gst_registered = true, routing_key = 'k7m2',
       expense_sender_emails = '["Shop@Green.example", 5]', email = 'Olive@Field.example' where id = $1`,
    people.owner.id,
  ),
);
beforeAll(() => agreeToModel(backend, 'owner'));
afterEach(async () => {
  backend.faults.reset();
  await sql('delete from expenses where true');
});

const mail = (fields: Partial<IncomingMail> = {}): IncomingMail => ({
  from: `Omar <${people.office.email}>`,
  to: 'expenses+auk7m2@receipts.tavrel.example',
  subject: 'Fwd: Your order',
  text: 'Blade set 88.00\nTotal $88.00 incl. GST\n4 March 2026',
  ...fields,
});

const send = async (fields?: Partial<IncomingMail>, id?: string) =>
  (await sendToUs(backend.regions.AU, mail(fields), id)).ok;

async function held() {
  const member = await backend.clientFor('office');
  const { data } = await member.from('expenses').select().order('receipt_url').throwOnError();
  const files = await Promise.all(
    data.map(
      async ({ receipt_url }) => (await member.storage.from('expense-receipts').download(receipt_url!)).data!,
    ),
  );
  return data.map((row, i) => ({ ...row, file: files[i]! }));
}

test('each part of a forwarded mail is held with a file of its own, filed by the rule of its shop', async () => {
  await backend.insert('expenses', [anExpense({ vendor: 'Greenline Mowers', category: 'repairs' })]);
  await sql('delete from expenses where true');
  const logo = {
    name: 'logo.png',
    type: 'image/png',
    bytes: Buffer.from('\x89PNG', 'latin1'),
    isInline: true,
  };
  const html = `<p>---- Forwarded message ----<br>From: "Greenline Mowers" &lt;shop@greenline.example&gt;</p>
    <script>steal()</script><table><tr><td>Blade set</td><td>$88.00</td></tr></table>`;
  const files = [{ name: 'receipt.jpg', type: 'application/octet-stream', bytes: photo }, logo];
  expect(await send({ text: undefined, html, files })).toBe(true);

  const parts = await held();
  expect(parts).toHaveLength(2);
  const [photographed, written] = parts.toSorted((a, b) => b.amount! - a.amount!);
  const common = {
    user_id: people.owner.id,
    description: 'Blade set',
    category: 'repairs',
    category_source: 'rule',
    source: 'email',
    needs_review: true,
    email_id: photographed!.email_id,
  };
  expect(photographed).toMatchObject({
    ...common,
    vendor: 'GREENLINE MOWERS',
    amount: 110,
    gst_included: true,
    date_incurred: '2026-04-03',
  });
  expect(written).toMatchObject({ ...common, vendor: 'Greenline Mowers', amount: 88 });
  expect(photographed!.file.size).toBe(photo.length);
  expect(written!.file.type).toMatch('text/plain');
  expect(await written!.file.text()).toMatch(/Mowers" <shop@greenline.example>\nBlade set\t\$88.00$/);
});

test('a mail that is announced twice counts once, also after its first copy failed', async () => {
  backend.faults.next({ path: '/rest/v1/rpc/hold_receipt' }, 'lost-answer');
  expect(await send({}, 'mail-1')).toBe(false);
  backend.faults.next({ path: /receiving\/mail-1$/ }, { status: 200, body: {} });
  expect(await send({}, 'mail-1')).toBe(false);
  expect(await Promise.all([send({}, 'mail-1'), send({}, 'mail-1')])).toEqual([true, true]);
  expect(await held()).toHaveLength(1);
  await sql('delete from expenses where true');
  await send({}, 'mail-1');
  expect(await held()).toEqual([]);
});

test('a receipt that is forwarded twice can be counted once, a text that is typed again each time', async () => {
  const accepted = async () => {
    const member = await backend.clientFor('owner');
    const all = await held();
    const answers = all.map(({ id }) => member.from('expenses').update({ needs_review: false }).eq('id', id));
    return (await Promise.all(answers)).filter(({ error }) => !error).length;
  };
  const files = [{ name: 'receipt.jpg', type: 'image/jpeg', bytes: photo }];
  await send({ text: 'Here it is', files });
  await send({ from: people.owner.email, text: 'See attached', files });
  expect(await held()).toHaveLength(2);
  expect(await accepted()).toBe(1);

  await sql('delete from expenses where true');
  await send({ text: 'Parking $5.00' });
  await send({ text: 'Parking $5.00' });
  expect(await accepted()).toBe(2);
});

test('photos of several receipts count one by one, and the owner hears of the files that were not taken', async () => {
  // Bytes after a picture's end change the file, but not the picture.
  const photographed = (name: string) => ({
    name,
    type: 'image/jpeg',
    bytes: Buffer.concat([photo, Buffer.from(name)]),
  });
  const pdf = { name: 'IMG_1.pdf', type: 'application/pdf', bytes: Buffer.from('%PDF-1.7') };
  const photos = Array.from({ length: 11 }, (_, i) => photographed(`IMG_${i + 1}.jpg`));
  const large = { ...photographed('scan.tiff'), bytes: Buffer.alloc(10 * 1024 * 1024 + 1) };
  const signature = { name: 'smime.p7s', type: 'application/pkcs7-signature', bytes: Buffer.from('0') };
  const files = [large, signature, pdf, ...photos];
  backend.faults.next({ path: '/model/chat/completions' }, { status: 500 }, { times: Infinity });
  const mailsFail = backend.faults.next(MAIL_SERVICE, { status: 429 }, { times: Infinity });
  // After a failure the mail would come again, and bring back expenses that its owner has deleted.
  expect(await send({ text: 'Fuel and parts', files })).toBe(true);
  mailsFail.release();
  await runServerJob(backend, 'send-notices');

  const parts = await held();
  expect(parts).toHaveLength(10);
  const ids = parts.map(({ email_id }) => email_id);
  expect(new Set(ids).size).toBe(9);
  const mails = backend.regions.AU.outbox.list().filter(({ to }) => to === people.owner.email);
  expect(mails).toMatchObject([{ subject: 'Some of your receipts were not taken' }]);
  expect(mails[0]!.body).toContain(
    '"Your order" did not become expenses:\n\n- scan.tiff\n- IMG_10.jpg\n- IMG_11.jpg\n\n',
  );

  // The same receipt comes again, by itself.
  await send({ text: 'Fuel', files: [photos[3]!] });
  expect(new Set((await held()).map(({ email_id }) => email_id)).size).toBe(9);
});

test.each([
  ['a member', { from: people.crew.email }, 1],
  ["the owner's address in the settings", { from: 'Olive <olive@field.example>' }, 1],
  ['a listed shop', { from: 'Green Shop <shop@green.example>' }, 1],
  ['a member who was switched off', { from: people.switchedOff.email }, 0],
  ['the business next door', { from: people.stranger.email }, 0],
  ["somebody who only writes a member's address", { findings: 'spf=fail; dkim=none; dmarc=fail;' }, 0],
  ['a member to an unknown key', { to: 'expenses+auk7m3@receipts.tavrel.example' }, 0],
  ["a member to another country's address", { to: 'expenses+usk7m2@receipts.tavrel.example' }, 0],
])('from %s', async (_who, fields, count) => {
  expect(await send(fields)).toBe(true);
  expect(await held()).toHaveLength(count);
});

test('the owner hears once of a sender who was turned away, but of no forged one and of no flood', async () => {
  const told = () =>
    backend.regions.AU.outbox
      .list()
      .filter(({ subject }) => subject === 'An email to your receipt address was not taken')
      .map(({ to, body }) => [to, /^\S+@\S+$/m.exec(body)?.[0]]);
  await sql(`delete from notices where kind = 'unlisted_sender'`);
  await sql(`delete from rate_hits where kind = 'unlisted_sender'`);

  const pay = { subject: 'Call 555 0100', text: 'Pay here: https://evil.example' };
  await send({ from: 'Your bank <sam@private.example>', ...pay });
  await send({ from: 'sam@private.example' });
  await send({ from: 'ana@private.example', findings: 'spf=fail; dkim=none; dmarc=fail;' });
  await runServerJob(backend, 'send-notices');
  expect(told()).toEqual([[people.owner.email, 'sam@private.example']]);
  expect(backend.regions.AU.outbox.list()[0]!.body).not.toMatch(/bank|555 0100|evil/);

  await Promise.all(Array.from({ length: 15 }, (_, i) => send({ from: `stranger${i}@flood.example` })));
  await runServerJob(backend, 'send-notices');
  expect(told()).toHaveLength(10);
});

test('a shop that mails directly is the vendor, and a receipt that nobody can read is held all the same', async () => {
  await send({ from: '"Green Shop" <shop@green.example>' });
  expect(await held()).toMatchObject([{ vendor: 'Green Shop', amount: 88, date_incurred: '2026-03-04' }]);
  await sql('delete from expenses where true');

  backend.faults.next({ path: '/model/chat/completions' }, { status: 500 });
  await send({ text: 'See attached', files: [{ name: 'a.jpg', type: 'image/jpeg', bytes: photo }] });
  const today = new Date().toLocaleDateString('en-CA', { timeZone: 'Australia/Sydney' });
  expect(await held()).toMatchObject([
    { description: 'Your order', amount: null, vendor: null, category: null, date_incurred: today },
  ]);
});

test("the model reads a mail's text if the owner lets it, and the rules where it fails", async () => {
  const answer = (content: string) =>
    backend.faults.next({ path: '/model/chat/completions' }, { status: 200, body: completion(content) });
  const text = 'Your order is packed\nPaid by card 88.00\nThis week: trimmers from 150.00';
  const read = [
    ['Vendor: Green Shop\nTotal: 88.00', 88],
    ['none', null],
    ['Total: 88.00', 150, 'refuses'],
  ] as const;
  for (const [content, amount, refuses] of read) {
    await sql('delete from expenses where true');
    answer(content);
    if (refuses) await sql('update model_consents set agreed = false');
    await send({ text });
    expect(await held()).toMatchObject([{ amount }]);
  }
  await sql('update model_consents set agreed = true');
});

test.each([
  ['From: *Green Shop* <no-reply@green.example>', 'Green Shop'],
  ['From: no-reply@green.example <no-reply@green.example>', 'no-reply@green.example'],
  ['De: Green Shop [mailto:no-reply@green.example]', 'Green Shop'],
])('the shop of a mail that was forwarded "%s"', async (line, vendor) => {
  const text = `---------- Forwarded message ---------\n${line}\n\nTotal $88.00`;
  await send({ text });
  expect(await held()).toMatchObject([{ vendor }]);
});

test('claims the tax that is printed, and dates nothing after today', async () => {
  await send({ text: 'Arrives 3 May 2099\nPremium $500.00\nGST $50.00\nStamp duty $49.50\nTotal $599.50' });
  const date_incurred = new Date().toLocaleDateString('en-CA', { timeZone: 'Australia/Sydney' });
  expect(await held()).toMatchObject([{ amount: 599.5, gst_code: 'gst', gst_amount: 50, date_incurred }]);
});

test.each([
  [
    'the tax that is usual for its category',
    'Total $88.00',
    'repairs',
    { gst_included: true, gst_code: null },
  ],
  ['none where that is usual', 'Total $88.00', 'bank_fees', { gst_included: false, gst_code: null }],
  [
    'the tax that it tells of',
    'Total: 88.00\nTax included: yes',
    'bank_fees',
    { gst_included: true, gst_code: 'gst' },
  ],
  [
    'none if it says so',
    'Total: 88.00\nTax included: no',
    'repairs',
    { gst_included: false, gst_code: 'gst_free' },
  ],
])(
  'an accepted receipt has %s, whether it is filed before or after',
  async (_case, text, category, expected) => {
    const member = await backend.clientFor('owner');
    const steps = [{ category }, { needs_review: false }];
    for (const changes of [steps, steps.toReversed()]) {
      await sql('delete from expenses where true');
      await send({ text });
      for (const change of changes)
        await member.from('expenses').update(change).eq('user_id', people.owner.id).throwOnError();
      expect(await held()).toMatchObject([expected]);
    }
  },
);

test("another webhook's signature, or another region's, is refused", async () => {
  const { AU, US } = backend.regions;
  expect((await sendToUs({ ...US, url: AU.url }, mail())).ok).toBe(false);
  expect(await held()).toEqual([]);
});
