import { extractText, getDocumentProxy } from 'unpdf';
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { aMailableInvoice } from '../../../tests/support/mail.ts';
import { people } from '../../../tests/support/people.ts';

const backend = freshBackend();

const get = (query: string) => fetch(`${backend.regions.AU.url}/functions/v1/pdf-invoice?${query}`);
async function fileOf({ invoice }: { invoice: { share_token: string | null } }, more = '') {
  return new Uint8Array(await (await get(`t=${invoice.share_token}${more}`)).arrayBuffer());
}
const pagesOf = async (...asked: Parameters<typeof fileOf>) =>
  (await extractText(await fileOf(...asked))).text;

test('whoever has the token gets the whole document, whatever letters it holds', async () => {
  await setBusiness(backend, { is_gst_registered: true, business_abn: '51 824 753 556' });
  const bill = await aMailableInvoice(
    backend,
    { gst_amount: 5.45, invoice_note: 'Thanks\tagain\r\nСпасибо 🌿' },
    { name: 'Nguyễn Łukasz', address_text: 'देव 王府井 שלום 1 Rue Café' },
  );
  const [text, ...more] = await pagesOf(bill);
  expect(more).toEqual([]);
  for (const part of [
    'TAX INVOICE',
    'ABN 51 824 753 556',
    'Nguyễn Łukasz',
    'Rue Café',
    'Mowing',
    '$5.45',
    'Thanks again',
    'Спасибо',
  ]) {
    expect(text).toContain(part);
  }
  const saved = await get(`t=${bill.invoice.share_token}&dl=1`);
  expect(saved.headers.get('content-disposition')).toBe(
    `attachment; filename="Invoice-INV-${bill.invoice.invoice_number}.pdf"`,
  );
  expect([(await get('t=unknown')).status, (await get('')).status]).toEqual([404, 404]);
});

test('each line stays in its column, whatever font its letters need', async () => {
  const work = 'Lawn mown, edges trimmed along the drive and the path, all clippings taken away ';
  const described = ['✓', 'ł', '🌿'].map((letter) => work + letter.repeat(4) + work);
  const items = [...described, 'office '.repeat(30) + 'ł', 'TAV'.repeat(90)].map((description) => ({
    description,
    price: 1111,
  }));
  const page = await (
    await getDocumentProxy(await fileOf(await aMailableInvoice(backend, { items })))
  ).getPage(1);
  const margin = page.view[2]! - 50;
  const pieces = (await page.getTextContent()).items.flatMap((item) => {
    if (!('str' in item) || !item.str.trim()) return [];
    const from = item.transform[4];
    return { text: item.str, from, to: from + item.width };
  });
  const amounts = pieces.filter(({ text }) => text === '$1,111.00');
  expect(amounts).toHaveLength(items.length);
  const isOut = ({ from, to }: { from: number; to: number }) =>
    to > (from > 50 ? margin + 0.01 : amounts[0]!.from);
  expect(pieces.filter(isOut)).toEqual([]);
  // In copied text, each amount must follow its line.
  expect(pieces.findIndex(({ text }) => text.startsWith('Lawn'))).toBeLessThan(pieces.indexOf(amounts[0]!));
});

test('long lists and long texts run on to further pages, and lose nothing', async () => {
  const items = Array.from({ length: 70 }, (_, index) => ({ description: `Visit ${index}.`, price: 1 }));
  items.push({ description: `${'§'.repeat(300)} ${'hedge '.repeat(1000)}`, price: 1 });
  const pages = await pagesOf(await aMailableInvoice(backend, { items }));
  const text = pages.join('\n');
  expect([/Visit \d+\./g, /§/g, /hedge/g].map((pattern) => text.match(pattern)?.length)).toEqual([
    70, 300, 1000,
  ]);
  expect(pages[1]).toMatch(/^Description Amount/);
  expect(pages.at(-1)).toMatch(new RegExp(`Total.*page ${pages.length} of ${pages.length}`, 's'));
});

test('a document that would keep the server busy leads to its page instead', async () => {
  const items = [{ description: 'mow '.repeat(24_000), price: 1 }];
  const { invoice } = await aMailableInvoice(backend, { items, invoice_note: 'mow '.repeat(5000) });
  const answer = await get(`t=${invoice.share_token}`);
  expect(answer.status).toBe(413);
  expect(await answer.text()).toContain(`/invoice?t=${invoice.share_token}`);
});

test("a draft offers nothing to accept yet, but the mail's copy of it does", async () => {
  const quote = await aMailableInvoice(backend, { type: 'quote', status: 'draft' });
  const offer = /Accept this quote online/;
  expect((await pagesOf(quote)).join()).not.toMatch(offer);
  expect((await pagesOf(quote, '&mailed=1')).join()).toMatch(offer);
});

/** One pixel each. */
const JPEG = Buffer.from('ffd8ffc00011080001000103012200021101031101ffd9', 'hex');
const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
);

test.each<[string, Buffer | null, { who?: 'owner' | 'stranger'; isStalled?: boolean }, boolean]>([
  ['has the logo', JPEG, {}, true],
  ['has a logo that its phone stored as PNG', PNG, {}, true],
  ['does without what is no picture', Buffer.from('a logo'), {}, false],
  ['does without a picture that is gone', null, {}, false],
  ['has no picture of somebody else', JPEG, { who: 'stranger' }, false],
  ['waits for no storage', JPEG, { isStalled: true }, false],
])('the paper %s', async (_case, bytes, { who = 'owner', isStalled }, expected) => {
  const path = `${people[who].id}/logo.jpg`;
  const logos = (await backend.clientFor(who)).storage.from('logos');
  const options = { contentType: 'image/jpeg', upsert: true };
  const stored = await (bytes ? logos.upload(path, bytes, options) : logos.remove([path]));
  expect(stored.error).toBeNull();
  await setBusiness(backend, { logo_url: logos.getPublicUrl(path).data.publicUrl });
  const stall = isStalled && backend.faults.next({ path: `/storage/v1/object/logos/${path}` }, 'stall');

  const file = await fileOf(await aMailableInvoice(backend));
  if (stall) stall.release();
  expect(Buffer.from(file).includes('/Image')).toBe(expected);
  expect((await extractText(file)).text.join()).toContain('Mowing');
});
