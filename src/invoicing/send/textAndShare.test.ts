/*
 * Checks how a document's message leaves the app: through the phone's composer, the shared number,
 * the clipboard or the share sheet. The sending code runs against a test backend, while the
 * clipboard and sharing are mocked and opened URLs are collected in `opened`. `aText` stores an
 * invoice and returns functions, so a test can still arrange failures before it sends, and can
 * then read what was recorded in `sent_via`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedCountry, setCachedRole } from '@/core/identity';
import { t } from '@/i18n/messages';
import { setMessageTemplatesCache } from '@/messaging/templates/store';
import { copyText } from '@/platform/clipboard';
import { links } from '@/platform/links';
import { shareText } from '@/platform/share';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice } from '../../../tests/support/cards.ts';
import { aSendRequest } from '../../../tests/support/invoiceSending.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { openSmsComposer, shareInvoiceLink } from './textAndShare';

vi.mock('@/platform/clipboard', () => ({ copyText: vi.fn() }));
vi.mock('@/platform/share', () => ({ shareText: vi.fn() }));

const backend = freshBackend();
freshPhone(backend);

const LINKS = { payUrl: '', setupUrl: '', viewUrl: 'https://site.example/invoice?t=abc' };
let opened: string[];

// The clipboard mock is shared by the tests, so a rejection set in one of them has to be cleared
// before the next.
beforeEach(() => {
  setCachedCountry('AU');
  setCachedRole('admin');
  opened = [];
  // URLs are decoded here so that the expected messages can be written as plain text.
  vi.spyOn(links, 'open').mockImplementation(async (url) => void opened.push(decodeURIComponent(url)));
  vi.mocked(copyText).mockReset().mockResolvedValue();
});

async function aText(
  { phone = '0400 111 222', isQuote = false } = {},
  fields: Partial<Row<'invoices'>> = {},
) {
  const { jobId, clientId, invoiceId, now } = await anOwedInvoice(backend, fields);
  const request = aSendRequest(
    { id: jobId, clients: { id: clientId, name: 'Ada Fern', phone } },
    { isQuote },
  );
  return {
    // The number 1203 is passed in, not read from the stored invoice, and it is the one that the
    // message must show.
    text: (emailAlsoSent = false) => openSmsComposer(request, invoiceId, 1203, LINKS, emailAlsoSent),
    share: () => shareInvoiceLink(request, invoiceId, 1203, LINKS),
    sentVia: async () => (await now()).sent_via,
  };
}

function sharedNumberAnswers(body: object) {
  // The setup answer repeats, however often the code asks whether the number is approved.
  const approved = { status: 200, body: { ok: true, step: 'approved', usage: { left: 5 } } };
  backend.faults.next({ path: '/functions/v1/sms-sender-setup' }, approved, { times: Infinity });
  backend.faults.next({ path: '/functions/v1/sms-send' }, { status: 200, body });
}

test("a text opens in the phone's composer, in the business's wording, and is recorded", async () => {
  const invoice_send = '{client_first_name}, #{invoice_number} is {amount}: {link}';
  setMessageTemplatesCache(people.owner.id, { invoice_send });
  const { text, sentVia } = await aText();
  expect(await text()).toBeNull();
  // The spaces are gone from the phone number, and the custom template is filled in: "Ada Fern"
  // becomes "Ada".
  expect(opened).toEqual([`sms:0400111222?body=Ada, #1203 is $60.00: ${LINKS.viewUrl}`]);
  expect(await sentVia()).toBe('sms');
});

// The two cases differ in why `sent_via` stays 'email'. After an e-mail `recordSend` isn't called
// at all; on a paid invoice it is called, but its `neq('status', 'paid')` matches no row.
test.each([
  ['after an e-mail', { sent_via: 'email' }, true],
  ['on a paid invoice', { sent_via: 'email', status: 'paid' }, false],
] as const)('%s the text leaves no record', async (_case, fields, emailAlsoSent) => {
  const { text, sentVia } = await aText({}, fields);
  await text(emailAlsoSent);
  expect([opened.length, opened[0]!.includes('email'), await sentVia()]).toEqual([1, emailAlsoSent, 'email']);
});

// The last three columns are what the user is told, how many composers open, and what is recorded.
// A quote never goes to the server, so its row ignores the faked answer. An unconfirmed text is
// recorded but opens no composer, or the client might get it twice.
test.each([
  // The real server would record this text message itself.
  [{ ok: true }, false, t('sms.invoiceTexted'), 0, null],
  [{ ok: true }, true, null, 1, 'sms'],
  [{ error: 'opted_out' }, false, t('sms.invoiceFellBack', { reason: 'they replied STOP' }), 1, 'sms'],
  [{ error: 'unconfirmed' }, false, new Error(t('sms.invoiceUnconfirmed')), 0, 'sms'],
])('the shared number answers %j (quote: %s)', async (answer, isQuote, told, composers, recorded) => {
  sharedNumberAnswers(answer);
  const { text, sentVia } = await aText({ isQuote });
  expect(await text().catch((failure: unknown) => failure)).toEqual(told);
  expect([opened.length, await sentVia()]).toEqual([composers, recorded]);
});

test('without a usable number the text is copied, and said to be only when it was', async () => {
  const { text, sentVia } = await aText({ phone: '555 1234' });
  await expect(text()).rejects.toThrow(t('invoiceWizard.noValidPhoneCopied'));
  vi.mocked(copyText).mockRejectedValue(new Error('Not allowed'));
  await expect(text()).rejects.toThrow(t('invoiceWizard.noValidPhone'));
  // The missing number is found before `recordSend`, so nothing counts as sent.
  expect([opened, await sentVia()]).toEqual([[], null]);
});

test('a link is shared and recorded, also when the clipboard refuses it', async () => {
  const { share, sentVia } = await aText();
  vi.mocked(copyText).mockRejectedValue(new Error('Not allowed'));
  await share();
  expect(copyText).toHaveBeenCalledWith(LINKS.viewUrl);
  expect(shareText).toHaveBeenCalledWith(expect.stringMatching(/Ada.*t=abc/));
  expect(await sentVia()).toBe('share');
});
