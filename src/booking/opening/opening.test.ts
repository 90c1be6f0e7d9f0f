import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { aWizard } from '../../../tests/support/wizard.ts';
import { getBusinessToday } from '@/core/businessDay';
import { __registerDialogHost } from '@/core/dialogs';
import { setCachedBusinessId } from '@/core/identity';
import { createJobOffline } from '@/core/offline/writers';
import { t } from '@/i18n/messages';
import { serviceToLine } from '@/invoicing/lines/lineItems';
import { formatJobFromDB } from '@/jobs/job';
import { storage } from '@/platform/storage';
import type { SeasonalQuoteTerms } from '../../../supabase/functions/_shared/invoices/seasonTerms';
import { finishSavedBooking } from '../confirm/savedBooking';
import { loadQuickAddDraft, type QuickAddDraft, saveQuickAddDraft } from '../records/draft';
import { saveQuickAddOrderReceipt } from '../records/orderReceipt';
import {
  loadPendingSeasonalBooking,
  type PendingSeasonalBooking,
  savePendingSeasonalBooking,
} from '../records/pendingSeasonal';
import { leaveService } from '../moves';
import { whileSaving } from '../saving';
import type { QuickAddProps, QuoteToBook, Wizard } from '../types';
import { dropDraftOnClose } from './draftSaving';
import {
  clearUnreadableRecovery,
  isOpenedForOtherWork,
  restartWizard,
  retryRecoveryLoad,
  startOpening,
} from './opening';
import { loadRoutePrefs } from './routePrefs';

const backend = freshBackend();
const phone = freshPhone(backend);
const businessId = people.owner.id;
const TEAM = { path: '/rest/v1/rpc/get_team_directory' };
const JOBS = { method: 'GET', path: '/rest/v1/jobs' };
const [RESUME, START_FRESH] = [0, 1];

const dialog = vi.fn<() => Promise<unknown>>();
const opened: ReturnType<typeof aWizard>[] = [];
beforeEach(() => {
  dialog.mockReset().mockResolvedValue(null);
  return __registerDialogHost(dialog);
});
afterEach(() => opened.splice(0).forEach((w) => w.hide()));

function shown(props: Partial<QuickAddProps> = {}) {
  const w = aWizard({ recoveryLoad: 'loading', crewReady: false }, props);
  opened.push(w);
  return w;
}

async function open(props: Partial<QuickAddProps> = {}) {
  const w = shown(props);
  await startOpening(w);
  return w;
}

function close(w: ReturnType<typeof aWizard>) {
  w.hide();
  return dropDraftOnClose(w);
}

const eventually = (w: Wizard) => expect.poll(w.store.get);
const sql = (text: string, ...values: unknown[]) => backend.regions.AU.db.query(text, values);

const rae = { id: '00000000-0000-4000-8000-0000000000aa', name: 'Rae' };
const receipt = { businessId, jobId: 'J', date: '2031-03-04', orderedIds: ['J'] };
const season = {
  requestId: 'R',
  booking: { p_user_id: businessId, p_first_job: { origin_quote_id: 'offer' } },
} as PendingSeasonalBooking;
const extraWork = { initialClient: rae, extraForInvoice: { id: 'bill', invoice_number: 1042 } };
const quoted = (description: string, fields: Partial<QuoteToBook> = {}) => ({
  initialClient: rae,
  initialQuote: {
    id: 'quote',
    items: [{ description, price: '150' }],
    status: 'sent' as const,
    accepted_at: '2031-01-01',
    ...fields,
  },
});
const storeDraft = (fields: Partial<QuickAddDraft> = {}) =>
  saveQuickAddDraft({
    savedAt: Date.now(),
    bookingId: crypto.randomUUID(),
    client: rae,
    serviceName: 'Mowing',
    ...fields,
  });

describe('what an earlier booking has left', () => {
  test('a receipt opens its day at the time step, and no draft is offered', async () => {
    await saveQuickAddOrderReceipt(receipt);
    await storeDraft();
    expect((await open()).store.get()).toMatchObject({
      recoveryLoad: 'ready',
      step: 'time',
      date: receipt.date,
      orderReceipt: receipt,
      stepMessage: t('quickAdd.jobOrderSavedNeedsRetry'),
    });
    expect(dialog).not.toHaveBeenCalled();
  });

  test.each([
    ['new work', {}, receipt, season],
    ['more work for an invoice', extraWork, receipt, null],
    ['a new quote', { startAsQuote: true }, null, null],
  ])('is held for %s', async (_mode, props, orderReceipt, pendingSeasonal) => {
    await saveQuickAddOrderReceipt(receipt);
    await savePendingSeasonalBooking(businessId, season);
    expect((await open(props)).store.get()).toMatchObject({
      recoveryLoad: 'ready',
      orderReceipt,
      pendingSeasonal,
    });
  });

  test('is read only once a save of a closed wizard has ended', async () => {
    const { promise, resolve } = Promise.withResolvers<void>();
    const earlier = shown();
    void whileSaving(earlier, () => promise.then(() => saveQuickAddOrderReceipt(receipt)));
    const w = earlier.reopen();
    const opening = startOpening(w);
    await loadRoutePrefs(w);
    expect(w.store.get().recoveryLoad).toBe('loading');

    resolve();
    await opening;
    expect(w.store.get().orderReceipt).toEqual(receipt);
  });

  test('Retry brings the steps and the offer once the records can be read', async () => {
    await storeDraft();
    setCachedBusinessId(null);
    const w = await open();
    expect(w.store.get().recoveryLoad).toBe('error');

    setCachedBusinessId(businessId);
    dialog.mockResolvedValue(RESUME);
    await retryRecoveryLoad(w);
    expect(w.store.get()).toMatchObject({ recoveryLoad: 'ready', stepMessage: null, client: rae });
  });

  test('an unreadable record can be cleared after a failed Retry, and a readable one stays', async () => {
    await storage.set(`tavrel.quickAddOrder.v1.AU.${businessId}`, '{"jobId');
    await savePendingSeasonalBooking(businessId, season);
    const w = await open();
    expect(w.store.get()).toMatchObject({ recoveryLoad: 'error', recoveryDismissable: false });
    await retryRecoveryLoad(w);
    await clearUnreadableRecovery(w);
    expect(w.store.get()).toMatchObject({ recoveryLoad: 'error', recoveryDismissable: true });

    dialog.mockResolvedValue(true);
    await clearUnreadableRecovery(w);
    expect(w.store.get()).toMatchObject({ recoveryLoad: 'ready', recoveryDismissable: false });
    expect(await loadPendingSeasonalBooking(businessId)).toEqual(season);
  });

  test.each([
    ['nothing preset', {}, false],
    ['more work for an invoice', extraWork, true],
    ['another note', { bushData: { id: 'other' } }, true],
    ['the note that it was booked from', { bushData: { id: 'note' } }, false],
    ['the offer that it was booked from', quoted('Mowing', { id: 'offer' }), false],
  ])('whether it is other work than the wizard was opened for, with %s', async (_mode, props, isOther) => {
    await saveQuickAddOrderReceipt({ ...receipt, bushNoteId: 'note' });
    await savePendingSeasonalBooking(businessId, season);
    expect(isOpenedForOtherWork(await open(props))).toBe(isOther);
  });

  test('once it is finished the wizard goes on with what it was opened for', async () => {
    const { id } = await phone.job({ scheduled_date: receipt.date });
    const earlier = { ...receipt, jobId: id, orderedIds: [id] };
    await saveQuickAddOrderReceipt(earlier);
    const w = await open({ ...extraWork, viewingDate: '2031-05-05' });
    await whileSaving(w, async () => {
      await finishSavedBooking(w, earlier, businessId);
      restartWizard(w);
    });
    await eventually(w).toMatchObject({
      recoveryLoad: 'ready',
      saving: false,
      step: 'service',
      stepMessage: null,
      date: '2031-05-05',
      notes: 'Extra work for INV-1042',
      isOneOff: true,
    });
    expect(isOpenedForOtherWork(w)).toBe(false);
  });
});

describe('the draft', () => {
  test('brings back what was entered, under the same ids, though the team is read later', async () => {
    const first = await open();
    await eventually(first).toMatchObject({ assignedTo: people.owner.id });
    const entered = {
      client: rae,
      selectedLocationId: 'shop',
      serviceName: 'Hedging',
      lines: [serviceToLine({ name: 'Hedging', price: 80 })],
      duration: '60',
      notes: 'Both sides',
      serviceNotes: 'Both sides',
      frequency: 'Weekly' as const,
      endCondition: { type: 'after_visits' as const, value: 4 },
      assignedTo: people.crew.id,
      date: '2031-03-04',
      manualTimeEnabled: true,
      manualTimeText: '9:30',
    };
    first.store.set({ ...entered, step: 'time' });
    const { bookingId, newQuoteId } = first.store.get();

    const team = backend.faults.next(TEAM, 'stall');
    dialog.mockResolvedValue(RESUME);
    const second = await open();
    team.release();
    await eventually(second).toHaveProperty('crewHomes.length', 3);
    expect(second.store.get()).toMatchObject({ ...entered, bookingId, newQuoteId, step: 'frequency' });
  });

  test.each([
    ['"Start fresh"', {}, START_FRESH, 1, false],
    ['no answer', {}, null, 1, true],
    ["another business's receipt", { orderReceipt: { ...receipt, businessId: 'other' } }, RESUME, 1, false],
    ['a season', { seasonal: true }, RESUME, 0, false],
  ])('is not applied after %s', async (_case, fields, answer, questions, isKept) => {
    await storeDraft(fields);
    dialog.mockResolvedValue(answer);
    expect((await open()).store.get()).toMatchObject({ client: null, draftOfferPending: false });
    expect(dialog).toHaveBeenCalledTimes(questions);
    expect(!!(await loadQuickAddDraft())).toBe(isKept);
  });

  test('of a quote closes the guide, and its impossible day is dropped', async () => {
    await storeDraft({ isQuote: true, date: '2031-02-30' });
    dialog.mockResolvedValue(RESUME);
    const onSkipGuide = vi.fn();
    const w = await open({ onSkipGuide, viewingDate: '2031-05-05' });
    expect(onSkipGuide).toHaveBeenCalledOnce();
    expect(w.store.get()).toMatchObject({
      step: 'service',
      date: '2031-05-05',
      bannerNotice: t('firstRun.restoredBooking'),
    });
  });

  test("whose job was written is finished without a question, and the day's order is kept", async () => {
    const job = await phone.job({ scheduled_date: '2031-06-06', sort_order: 7 });
    await storeDraft({ bookingId: job.id, date: '2031-06-01' });
    const w = await open();
    expect(dialog).not.toHaveBeenCalled();
    expect(w.store.get()).toMatchObject({
      step: 'time',
      date: '2031-06-06',
      orderReceipt: { jobId: job.id },
    });

    // This wizard stays open: a team that loads later would save the draft again.
    await vi.waitFor(() => expect(w.store.get().crewHomes).not.toEqual([]), 30_000);
    await finishSavedBooking(w, w.store.get().orderReceipt!, businessId);
    expect((await phone.read(job.id)).sort_order).toBe(7);
    expect(await loadQuickAddDraft()).toBeNull();
  });

  test("keeps its id when the backend can't tell whether the job was written", async () => {
    const job = await phone.job();
    await storeDraft({ bookingId: job.id });
    backend.faults.next(JOBS, { status: 502 }, { times: Infinity });
    dialog.mockResolvedValue(RESUME);
    expect((await open()).store.get()).toMatchObject({ bookingId: job.id, orderReceipt: null });
  });

  test('whose job waits in the offline queue is dropped', async () => {
    const { id } = await createJobOffline({ user_id: businessId });
    await storeDraft({ bookingId: id });
    await open();
    expect(dialog).not.toHaveBeenCalled();
    expect(await loadQuickAddDraft()).toBeNull();
  });

  test("is not overwritten by other modes, nor while an earlier booking's receipt is held", async () => {
    await storeDraft({ notes: 'Mine' });
    await close(await open(extraWork));
    await saveQuickAddOrderReceipt(receipt);
    await close(await open({ initialClient: rae }));
    expect(await loadQuickAddDraft()).toMatchObject({ notes: 'Mine' });
  });

  test('outlives a closing that comes before it was offered', async () => {
    await storeDraft();
    const w = shown();
    await Promise.all([startOpening(w), close(w)]);
    expect(dialog).not.toHaveBeenCalled();
    expect(await loadQuickAddDraft()).not.toBeNull();
  });

  test.each([
    ['goes when the save is finished', false],
    ['stays when the save leaves a receipt', true],
  ])('of a wizard that is closed while saving %s', async (_case, isUnfinished) => {
    const w = await open({ initialClient: rae });
    const { bookingId } = w.store.get();
    const { promise, resolve } = Promise.withResolvers<void>();
    void whileSaving(w, () =>
      promise.then(() => w.store.set({ orderReceipt: isUnfinished ? receipt : null })),
    );
    const closing = close(w);
    expect(await loadQuickAddDraft()).toMatchObject({ bookingId });

    resolve();
    await closing;
    expect(!!(await loadQuickAddDraft())).toBe(isUnfinished);
  });
});

describe('where it opens', () => {
  const terms = {
    service_type: 'Lawns',
    frequency: 'Weekly',
    total_visits: 3,
    billing_day: 15,
    start_date: '2031-03-04',
    end_date: null,
  } as SeasonalQuoteTerms;
  const visit = (fields: Partial<Row<'jobs'>>) => ({ jobToReschedule: formatJobFromDB(aJob(fields)) });
  const offer = quoted('Season', { seasonalTerms: terms, accepted_at: null });
  const offerOfUnknownLength = quoted('Season', { seasonalTerms: { ...terms, service_type: 'Odd job' } });

  beforeAll(() =>
    backend.insert('user_services', [
      {
        user_id: businessId,
        service_name: 'Lawns',
        duration_minutes: 45,
        is_one_off: false,
        default_frequency: 'Fortnightly',
      },
      {
        user_id: businessId,
        service_name: 'Fence',
        duration_minutes: 60,
        is_one_off: true,
        default_frequency: null,
      },
      {
        user_id: businessId,
        service_name: 'Odd job',
        duration_minutes: null,
        is_one_off: true,
        default_frequency: null,
      },
    ]),
  );

  test.each([
    ["nobody's visit", visit({ assigned_to: null }), { step: 'crew', assignedTo: null }],
    [
      "a member's visit",
      visit({ assigned_to: people.crew.id }),
      { step: 'date', assignedTo: people.crew.id },
    ],
    [
      'quoted one-off work',
      quoted('Fence'),
      { step: 'crew', duration: '60', isOneOff: true, selectedQuoteId: 'quote' },
    ],
    [
      'a quoted series',
      quoted('Lawns'),
      { step: 'frequency', defaultFrequency: 'Fortnightly', lines: [{ amount: 150 }] },
    ],
    [
      'quoted work at a further address',
      quoted('Fence', { propertyId: 'shop' }),
      { selectedLocationId: 'shop' },
    ],
    ['quoted work whose length was said', quoted('Fence', { minutes: 90 }), { step: 'crew', duration: '90' }],
    ['quoted work of unknown length', quoted('Odd job'), { step: 'service', serviceName: 'Odd job' }],
    ['a quote that is not accepted', quoted('Fence', { accepted_at: null }), { selectedQuoteId: null }],
    [
      "a season's first visit",
      offer,
      {
        step: 'crew',
        serviceName: 'Lawns',
        duration: '45',
        selectedQuoteId: 'quote',
        finish: '2031-03-18',
        billingDay: 15,
      },
    ],
    [
      'the same lines again',
      { initialClient: rae, initialLines: [{ description: 'Edges', price: 20 }], initialMinutes: 25 },
      { step: 'service', serviceName: 'Edges', duration: '25' },
    ],
    [
      'a note',
      { bushData: { id: 'note', details: 'Hedge 90' } },
      { step: 'client', notes: 'Hedge 90', bushNoteId: 'note' },
    ],
    [
      'a new season',
      { seasonalMode: true },
      { step: 'client', isQuote: true, isSeasonalQuote: true, seasonal: true },
    ],
  ])('for %s, with a team that is read late', async (_mode, props, expected) => {
    backend.faults.next(TEAM, 'late-answer', { ms: 100 });
    const w = await open(props);
    expect(w.store.get()).toMatchObject(expected);
    await eventually(w).toHaveProperty('crewHomes.length', 3);
    expect(w.store.get()).toMatchObject(expected);
  });

  test.each([
    ['the team, a visit', TEAM, visit({ assigned_to: null }), { step: 'date', crewHomes: [] }],
    ['the team, a season', TEAM, offer, { step: 'time', assignedTo: null }],
    ['the team, quoted one-off work', TEAM, quoted('Fence'), { step: 'date', assignedTo: null }],
    ['the price list, a quote', { path: '/rest/v1/user_services' }, quoted('Fence'), { step: 'service' }],
  ])('without %s', async (_case, match, props, expected) => {
    backend.faults.next(match, { status: 500 }, { times: Infinity });
    expect((await open(props)).store.get()).toMatchObject({ recoveryLoad: 'ready', ...expected });
  });

  test.each([
    ['a team is asked who does it', 'owner', { initialClient: rae }, 'crew'],
    ["a team is asked who does a season's visits", 'owner', offerOfUnknownLength, 'crew'],
    ['who works alone chooses the day', 'stranger', { initialClient: rae }, 'date'],
    ["who works alone chooses a season's time", 'stranger', offerOfUnknownLength, 'time'],
  ] as const)('%s, also by a tap that comes before the team', async (_case, who, props, step) => {
    await phone.signIn(who);
    setCachedBusinessId(people[who].id);
    const team = backend.faults.next(TEAM, 'stall');
    const w = await open(props);
    w.store.set({ isOneOff: true });
    leaveService(w);
    team.release();
    await eventually(w).toMatchObject({ crewReady: true, step });
  });

  test("a visit brings its lock, its end and its client's preferred day", async () => {
    const client = aClient({ preferred_day_of_week: 0 });
    await backend.insert('clients', [client]);
    const w = await open(
      visit({
        client_id: client.id,
        scheduled_date: '2031-03-04T00:00:00',
        fixed_start_time: '14:30:00',
        frequency: 'Weekly',
        end_after_visits: 8,
      }),
    );
    await eventually(w).toMatchObject({
      client: { id: client.id, preferred_day_of_week: 0 },
      date: '2031-03-04',
      manualTimeEnabled: true,
      manualTimeText: '14:30',
      endCondition: { type: 'after_visits', value: 8 },
    });
  });
});

test('the office gets the active members in order, with their homes, and is the one assigned', async () => {
  await sql('update profiles set home_lat = -33.8, home_lng = 151.2 where id = $1', people.crew.id);
  await sql('update profiles set home_lat = 0, home_lng = 0 where id = $1', people.office.id);
  await phone.signIn('office');
  await eventually(await open()).toMatchObject({
    assignedTo: people.office.id,
    crewHomes: [
      { user_id: people.owner.id },
      { user_id: people.office.id, homePos: undefined },
      { user_id: people.crew.id, homePos: { lat: -33.8, lng: 151.2 } },
    ],
  });
});

test('route preferences are read once, and again only after a failure', async () => {
  await sql(
    "update profiles set home_lat = 51.5, home_lng = 0, optimize_direction = 'nearest' where id = $1",
    businessId,
  );
  const w = shown();
  const failing = backend.faults.next({ path: '/rest/v1/profiles' }, { status: 500 }, { times: Infinity });
  expect(await loadRoutePrefs(w)).toEqual({ direction: 'farthest', ok: false });
  failing.release();

  const read = loadRoutePrefs(w);
  await read;
  expect(loadRoutePrefs(w)).toBe(read);
  expect(w.store.get()).toMatchObject({ homePos: { lat: 51.5, lng: 0 }, routeDirection: 'nearest' });
});

describe("a client's usual service", () => {
  async function aRegular(service_type: string, ...more: Partial<Row<'jobs'>>[]) {
    const client = aClient();
    const done = (day: number, fields: Partial<Row<'jobs'>> = {}) =>
      aJob({
        client_id: client.id,
        service_type,
        status: 'completed',
        completed_at: `2025-01-0${day}T01:00:00Z`,
        price: 50,
        duration_minutes: 40,
        ...fields,
      });
    await backend.insert('clients', [client]);
    await backend.insert('jobs', [
      done(1, { service_type: 'Clean-up' }),
      done(2),
      done(4, { price: 65, extra_items: [{ description: 'Edges', price: 10 }] }),
      done(3),
      ...more.map((fields) => done(5, fields)),
    ]);
    return client;
  }

  test('is the newest of the last three visits, without its extras', async () => {
    const w = await open({
      initialClient: await aRegular('Mowing', { archived: true, service_type: 'Gutters' }),
    });
    await eventually(w).toMatchObject({ serviceName: 'Mowing', duration: '40', lines: [{ amount: 55 }] });
  });

  test('is not proposed for a client with an open visit, one who is no longer chosen, or over typed text', async () => {
    const [wes, booked, queued] = await Promise.all([
      aRegular('Mowing'),
      aRegular('Hedging', { status: 'pending', completed_at: null }),
      aRegular('Weeding'),
    ]);
    await createJobOffline({ user_id: businessId, client_id: queued.id, scheduled_date: getBusinessToday() });
    const wizards = await Promise.all([open(), open(), open(), open()]);
    const [withVisit, withQueued, changed, typed] = wizards;

    withVisit.store.set({ client: booked });
    withQueued.store.set({ client: queued });
    changed.store.set({ client: wes });
    changed.store.set({ client: rae });
    typed.store.set({ client: wes });
    typed.store.set({ duration: '15' });

    // Wait until all reads are answered.
    await expect.poll(() => backend.faults.requests(JOBS).filter(({ status }) => status)).toHaveLength(10);
    await eventually(await open({ initialClient: wes })).toMatchObject({ serviceName: 'Mowing' });
    expect(wizards.map((w) => w.store.get().serviceName)).toEqual(['', '', '', '']);
  });

  test('gives way to that of another client who is chosen instead, but for what was changed', async () => {
    const [wes, ada] = await Promise.all([aRegular('Mowing'), aRegular('Hedging')]);
    const w = await open();
    const choose = (client: typeof rae) => w.store.set({ client });
    choose(wes);
    await eventually(w).toMatchObject({ serviceName: 'Mowing' });
    choose(ada);
    await eventually(w).toMatchObject({ serviceName: 'Hedging', lines: [{ description: 'Hedging' }] });
    choose(rae);
    expect(w.store.get()).toMatchObject({ serviceName: '', lines: [], duration: '' });

    choose(wes);
    await eventually(w).toMatchObject({ serviceName: 'Mowing' });
    w.store.set({ duration: '15' });
    choose(ada);
    expect(w.store.get()).toMatchObject({ serviceName: 'Mowing', duration: '15' });
  });
});
