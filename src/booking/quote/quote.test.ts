import { beforeEach, describe, expect, test, vi } from 'vitest';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { __registerDialogHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { sendInvoiceEmail } from '@/invoicing/invoiceEmail';
import { openInvoicePdf } from '@/invoicing/invoicePdf';
import { serviceToLine } from '@/invoicing/lines/lineItems';
import { isSeasonOffer } from '@/invoicing/quoteRules';
import { quoteBusinessToday } from '@/invoicing/quotes/quoteValidity';
import { links } from '@/platform/links';
import { network } from '@/platform/network';
import { quoteForBooking } from '@/seasonal/quoteForBooking';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { READY_TO_BILL, setBusiness } from '../../../tests/support/cards.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, anInvoice } from '../../../tests/support/records.ts';
import { aWizard } from '../../../tests/support/wizard.ts';
import { loadQuickAddDraft, saveQuickAddDraft } from '../records/draft';
import type { QuickAddProps, WizardState } from '../types';
import { handleQuoteDelivery } from './delivery';
import { sendQuoteNow, startSiteVisit } from './visitChoice';

vi.mock('@/invoicing/invoiceEmail', { spy: true });
vi.mock('@/invoicing/invoicePdf', { spy: true });

const backend = freshBackend();
const phone = freshPhone(backend);
const sql = (text: string, values: unknown[] = []) => backend.regions.AU.db.query(text, values);

const uma = aClient({ name: 'Uma Hill', phone: '0400 111 222', email: 'uma@test.example' });
const lee = aClient({ name: 'Lee Park', phone: null, email: null, invoice_name: 'Park & Co' });
const INSERT = { method: 'POST', path: '/rest/v1/invoices' };
const linesOf = (price: number, name = 'Deck wash') => [serviceToLine({ name, price })];

/** The links that the app has opened. */
let opened: string[];

beforeEach(async () => {
  // `truncate` could deadlock with a late read of an earlier quote's e-mail.
  for (const table of ['email_queue', 'invoices', 'clients']) await sql(`delete from ${table}`);
  await backend.insert('clients', [uma, lee]);
  await backend.insert('invoices', [anInvoice({ invoice_number: 1202 })]);
  await setTax('AU', null);
  opened = [];
  vi.spyOn(links, 'open').mockImplementation(async (url) => void opened.push(decodeURIComponent(url)));
  vi.spyOn(network, 'read').mockResolvedValue({ isConnected: true, isInternetReachable: null, type: 'wifi' });
});

const setTax = (country: string, custom_tax_rate: number | null) =>
  setBusiness(backend, {
    ...READY_TO_BILL,
    business_name: 'Olive Mows',
    is_gst_registered: true,
    country,
    custom_tax_rate,
  });

async function quotes(): Promise<Row<'invoices'>[]> {
  const { rows } = await sql(`select row_to_json(i) as quote from invoices i where type = 'quote'`);
  return rows.map(({ quote }) => quote);
}

const quoting = (state: Partial<WizardState> = {}, props: Partial<QuickAddProps> = {}) =>
  aWizard(
    {
      client: uma,
      serviceName: 'Deck wash',
      lines: linesOf(110),
      isQuote: true,
      quoteStage: 'delivery',
      ...state,
    },
    props,
  );

describe('delivery', () => {
  test('office staff save a draft, and a double tap makes one', async () => {
    await phone.signIn('office');
    const w = quoting({ client: lee, notes: ' Side gate ', quoteValidity: 14 });
    await Promise.all([handleQuoteDelivery(w, 'update_only'), handleQuoteDelivery(w, 'update_only')]);

    const saved = await quotes();
    expect(saved).toMatchObject([
      {
        user_id: people.owner.id,
        client_id: lee.id,
        status: 'draft',
        invoice_number: 1203,
        issue_date: getBusinessToday(),
        items: [{ description: 'Deck wash', price: 110 }],
        total_amount: 110,
        gst_amount: 10,
        net_amount: 100,
        client_name_snapshot: 'Park & Co',
        invoice_note: 'Side gate',
        valid_days: 14,
        valid_until: getBusinessDateOffset(quoteBusinessToday(), 14),
        quote_meta: null,
      },
    ]);
    expect(backend.faults.requests(INSERT)).toHaveLength(1);
    expect(w.store.get()).toMatchObject({
      quoteStage: 'done',
      quoteResult: {
        sending: null,
        pdfUrl: expect.stringContaining(`/invoice?t=${saved[0]!.share_token}`),
      },
    });
    expect(opened).toEqual([]);
  });

  test('what was said of its place and its length is booked once it is accepted', async () => {
    const shop = { id: crypto.randomUUID(), client_id: uma.id, address_text: '9 Main St' };
    const resumedProperty = { ...shop, label: 'Shop', lat: null, lng: null, archived: false };
    const said = { resumedProperty, selectedLocationId: shop.id, duration: '45' };
    await handleQuoteDelivery(quoting(said), 'update_only');
    const [quote] = await quotes();
    expect(isSeasonOffer(quote!)).toBe(false);
    expect(quoteForBooking(quote!)).toMatchObject({ propertyId: shop.id, minutes: 45 });
  });

  test('a text carries the link, and the quote is marked before the composer opens', async () => {
    let atOpening: Row<'invoices'>[] = [];
    vi.spyOn(links, 'open').mockImplementation(async (url) => {
      opened.push(decodeURIComponent(url));
      atOpening = await quotes();
    });
    const w = quoting();
    await handleQuoteDelivery(w, 'sms');

    expect(atOpening).toMatchObject([{ status: 'sent', sent_via: 'sms', last_sent_at: expect.any(String) }]);
    const { pdfUrl, sending } = w.store.get().quoteResult!;
    expect(opened).toEqual([
      `sms:0400111222?body=Hey Uma, here is your quote #1203 from Olive Mows: ${pdfUrl}`,
    ]);
    expect(sending).toBe('texting');
  });

  test('with both, the text speaks of the e-mail', async () => {
    await handleQuoteDelivery(quoting(), 'both');
    expect(opened).toEqual([expect.stringContaining('sent you a quote from Olive Mows via email')]);
    expect(await quotes()).toMatchObject([
      { status: 'sent', sent_via: 'email+sms', last_delivered_email: uma.email },
    ]);
  });

  test('a client who is texted by WhatsApp gets it there', async () => {
    await sql('update clients set use_whatsapp = true where id = $1', [uma.id]);
    await handleQuoteDelivery(quoting(), 'sms');
    expect(opened).toEqual([expect.stringMatching(/^https:\/\/wa\.me\/\d+\?text=Hey Uma/)]);
  });

  test('one whose e-mail waits is not said to be sent, and a text doesn’t speak of it', async () => {
    vi.mocked(sendInvoiceEmail).mockResolvedValue({ kind: 'waiting' });
    const w = quoting();
    await handleQuoteDelivery(w, 'email');
    expect(w.store.get()).toMatchObject({ quoteStage: 'done', quoteResult: { sending: 'waiting' } });
    expect(await quotes()).toMatchObject([{ status: 'draft', sent_via: null }]);
    await handleQuoteDelivery(quoting(), 'both');
    expect(opened).toEqual([expect.stringContaining('here is your quote')]);
    expect((await quotes()).map(({ sent_via }) => sent_via)).toContain('sms');
  });

  test.each([
    ['the e-mail fails', uma, 'failed', 'quickAdd.quoteSavedDraftBody'],
    ['the e-mail is unconfirmed', uma, 'unconfirmed', 'quotes.resendUnconfirmed'],
    ['the contacts were removed meanwhile', { ...uma, id: lee.id }, 'sent', 'quickAdd.quoteSavedDraftBody'],
  ] as const)('it stays a draft and no text opens when %s', async (_case, client, kind, toast) => {
    vi.mocked(sendInvoiceEmail).mockResolvedValue({ kind });
    const w = quoting({ client });
    await handleQuoteDelivery(w, 'both');
    expect(await quotes()).toMatchObject([{ status: 'draft', sent_via: null }]);
    expect([opened, phone.toasts]).toEqual([[], [t(toast)]]);
    expect(w.told.onSuccess).toHaveBeenCalledOnce();
  });

  test.each([true, false])('a PDF counts as downloaded only when it opens: %s', async (opens) => {
    const open = vi.mocked(openInvoicePdf);
    if (opens) open.mockResolvedValueOnce();
    else open.mockRejectedValueOnce(new Error('blocked'));
    const w = quoting();
    await handleQuoteDelivery(w, 'download_pdf');
    const [quote] = await quotes();
    const pdfUrl = `${backend.regions.AU.url}/functions/v1/pdf-invoice?t=${quote!.share_token}`;
    expect(open).toHaveBeenCalledWith(pdfUrl);
    expect(quote!.status).toBe('draft');
    expect(w.store.get()).toMatchObject({
      quoteStage: 'done',
      quoteResult: { pdfUrl, sending: null, downloaded: opens },
      bannerNotice: opens ? null : t('quickAdd.pdfOpenFailed'),
    });
  });

  test('the repeat after a lost answer writes over the quote that landed', async () => {
    backend.faults.next(INSERT, 'lost-answer');
    const w = quoting({ quoteValidity: 7 });
    await handleQuoteDelivery(w, 'sms');
    expect(w.store.get()).toMatchObject({
      quoteStage: 'delivery',
      bannerNotice: t('common.dbErrNoConnection'),
    });

    w.store.set({ lines: linesOf(220), quoteValidity: 'none' });
    await handleQuoteDelivery(w, 'sms');
    const saved = await quotes();
    expect(saved).toMatchObject([
      { invoice_number: 1203, total_amount: 220, valid_until: null, valid_days: 0 },
    ]);
    expect(opened).toEqual([expect.stringMatching(`#1203 .*t=${saved[0]!.share_token}$`)]);
    expect(w.store.get().bannerNotice).toBeNull();
  });

  test('a number that another phone takes first is left to it', async () => {
    const held = backend.faults.next(INSERT, 'stall');
    const delivery = handleQuoteDelivery(quoting(), 'sms');
    await vi.waitUntil(() => backend.faults.requests(INSERT).length, 10_000);
    await backend.insert('invoices', [anInvoice({ invoice_number: 1203 })]);
    held.release();
    await delivery;
    expect(await quotes()).toMatchObject([{ invoice_number: 1204 }]);
    expect(opened).toEqual([expect.stringContaining('#1204')]);
  });

  test('a backend without validity takes the quote all the same', async () => {
    const body = { code: 'PGRST204', message: "Could not find the 'valid_days' column" };
    backend.faults.next({ ...INSERT, body: 'valid_days' }, { status: 400, body }, { times: Infinity });
    await handleQuoteDelivery(quoting({ quoteValidity: 7 }), 'update_only');
    expect(await quotes()).toMatchObject([{ valid_days: null }]);
  });

  test('a late end leaves the next opening and its draft alone', async () => {
    vi.mocked(sendInvoiceEmail).mockResolvedValue({ kind: 'failed' });
    const w = quoting();
    const delivery = handleQuoteDelivery(w, 'email');
    const { bookingId } = w.reopen().store.get();
    await saveQuickAddDraft({ savedAt: Date.now(), bookingId });
    await delivery;
    expect(w.told.onSuccess).not.toHaveBeenCalled();
    expect(await loadQuickAddDraft()).toMatchObject({ bookingId });
  });

  test('a failure after the wizard was closed is still told', async () => {
    backend.faults.next(INSERT, 'cut');
    const w = quoting();
    const delivery = handleQuoteDelivery(w, 'sms');
    w.hide();
    await delivery;
    expect(phone.toasts).toEqual([t('common.dbErrNoConnection')]);
  });
});

describe('a season', () => {
  beforeEach(() => setClock('2026-02-20T08:00[America/Chicago]'));
  const offering = (state: Partial<WizardState> = {}) =>
    quoting(
      {
        isSeasonalQuote: true,
        seasonal: true,
        serviceName: 'Mowing',
        lines: [...linesOf(40, 'Mowing'), ...linesOf(7.5, 'Edging')],
        frequency: 'Weekly',
        date: '2026-03-02',
        finish: '2026-06-02',
        billingDay: 15,
        manualTimeEnabled: true,
        manualTimeText: '9:30',
        ...state,
      },
      { seasonalMode: true, timezone: 'America/Chicago' },
    );

  test('is one item with its terms, and holds its tax also where tax comes on top', async () => {
    await setTax('US', 8);
    await handleQuoteDelivery(offering(), 'update_only');
    const [quote] = await quotes();
    expect(quote).toMatchObject({ total_amount: 665, gst_amount: 49.26, net_amount: 615.74 });
    expect(quote!.items).toEqual([
      { description: 'Mowing (Mowing + Edging)', price: 665, unit_price: 47.5, quantity: 14, unit: 'visit' },
    ]);
    expect(quote!.quote_meta).toEqual({
      type: 'seasonal',
      service_type: 'Mowing',
      lines: [
        { description: 'Mowing', price: 40 },
        { description: 'Edging', price: 7.5 },
      ],
      frequency: 'Weekly',
      freq_days: 7,
      total_visits: 14,
      visit_price_cents: 4750,
      start_date: '2026-03-02',
      start_time: '09:30',
      end_date: '2026-06-02',
      billing_day: 15,
      monthly_amount_cents: 22167,
      total_payments: 3,
      season_total_cents: 66500,
      next_billing_date: '2026-03-15',
      last_bill_cents: 22166,
      last_billing_date: '2026-05-15',
      last_visit_date: '2026-06-01',
      tzid: 'America/Chicago',
    });
    // Each visit has all the work that the client accepted.
    expect(quoteForBooking(quote!)!.items).toEqual(Object(quote!.quote_meta).lines);
  });

  test('of more than a year is refused', async () => {
    const w = offering({ finish: '2027-06-02' });
    await handleQuoteDelivery(w, 'sms');
    expect(w.store.get()).toMatchObject({
      quoteStage: 'delivery',
      bannerNotice: t('quickAdd.seasonalTooLong'),
    });
    expect(await quotes()).toEqual([]);
  });
});

describe('visit or no visit', () => {
  const choosing = (state: Partial<WizardState> = {}, props: Partial<QuickAddProps> = {}) =>
    quoting({ step: 'service', quoteStage: 'visit_choice', quoteValidity: 30, ...state }, props);

  test('one draft serves every start of the visit, and the sending after all', async () => {
    const w = choosing({ selectedQuoteId: 'another' });
    await saveQuickAddDraft({ savedAt: Date.now(), bookingId: w.store.get().bookingId });
    await Promise.all([startSiteVisit(w), startSiteVisit(w)]);
    const [draft] = await quotes();
    expect(draft).toMatchObject({ status: 'draft', valid_days: null });
    expect(w.store.get()).toMatchObject({
      step: 'date',
      quoteStage: null,
      selectedQuoteId: null,
      siteVisitBusy: false,
      siteVisit: { quoteId: draft!.id, invoiceNumber: 1203 },
    });
    expect(await loadQuickAddDraft()).toBeNull();

    await startSiteVisit(w);
    await sendQuoteNow(w);
    expect(w.store.get()).toMatchObject({ quoteStage: 'delivery', siteVisit: null });
    await handleQuoteDelivery(w, 'sms');
    expect(await quotes()).toMatchObject([{ id: draft!.id, status: 'sent', valid_days: 30 }]);
  });

  test('known to be offline nothing is saved; an unknown network is tried', async () => {
    const w = choosing();
    vi.spyOn(network, 'read').mockResolvedValue({
      isConnected: false,
      isInternetReachable: null,
      type: 'none',
    });
    await startSiteVisit(w);
    expect(w.store.get()).toMatchObject({
      quoteStage: 'visit_choice',
      bannerNotice: t('siteVisit.needsConnection'),
    });
    expect(await quotes()).toEqual([]);

    vi.spyOn(network, 'read').mockRejectedValue(new Error('unknown'));
    await startSiteVisit(w);
    expect(w.store.get()).toMatchObject({ quoteStage: null, bannerNotice: null });
  });

  test.each([
    [0.004, false, ['Send or save this £0 quote?'], 'visit_choice'],
    [0, true, ['Send or save this £0 quote?'], 'delivery'],
    [0.01, false, [], 'delivery'],
  ])('a total of %s, answered with %s', async (amount, answer, questions, stage) => {
    const asked: unknown[] = [];
    __registerDialogHost(async ({ message }) => asked.push(message) && answer);
    const w = choosing(
      { lines: [{ id: '1', description: 'Look', rate: amount, amount }] },
      { country: 'GB' },
    );
    await sendQuoteNow(w);
    expect([asked, w.store.get().quoteStage]).toEqual([questions, stage]);
  });

  test.each([false, true])('a caller who takes drafts gets it unsent (visit begun: %s)', async (isBegun) => {
    const onQuoteDraftReady = vi.fn();
    const w = choosing({ lines: linesOf(0) }, { onQuoteDraftReady });
    if (isBegun) await startSiteVisit(w);
    await sendQuoteNow(w);
    const saved = await quotes();
    expect(saved).toMatchObject([{ status: 'draft', valid_days: null }]);
    expect(onQuoteDraftReady.mock.calls).toEqual([[saved[0]!.id]]);
  });
});
