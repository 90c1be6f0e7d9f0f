import { expect, test } from 'vitest';
import { t } from '@/i18n/messages';
import { formatJobFromDB } from '@/jobs/job';
import type { SlotOption } from '@/scheduling/slotOption';
import type { SeasonalQuoteTerms } from '../../supabase/functions/_shared/invoices/seasonTerms';
import { aJob } from '../../tests/support/records.ts';
import { aWizard } from '../../tests/support/wizard.ts';
import { uncheckedQuickAddSlot } from './day/uncheckedSlot';
import { fixedStartTime, firstVisitMinutes, manualTimeError, slotAddresses } from './derived';
import {
  canChangeClient,
  chooseClient,
  chooseCrew,
  chooseQuote,
  goBack,
  goNext,
  goToSeasonFinish,
  leaveFrequency,
  leaveService,
  toggleManualTime,
} from './moves';
import { friendlyError, rememberOrderReceipt } from './outcomes';
import { agreedTimeClashes, seasonVisitCount } from './season';
import type { QuickAddProps, WizardState } from './types';
import { progressPercent } from './ui/heading';

type Case = [string, Partial<WizardState>, Partial<QuickAddProps>];

const rae = { id: 'rae', name: 'Rae', address_text: '4 Hill Rd' };
const lee = { id: 'lee', name: 'Lee', address_text: '9 Bay St' };
const crew = { crewHomes: ['sam', 'tom'].map((user_id) => ({ user_id, display_name: user_id })) };
const slotAt = (start_min: number | null): SlotOption => ({ ...uncheckedQuickAddSlot(), start_min });
const moving = (assigned_to: string | null) => ({ jobToReschedule: formatJobFromDB(aJob({ assigned_to })) });
const moreWork = { initialClient: rae, extraForInvoice: { id: 'invoice', invoice_number: 1042 } };
const siteVisit = { isQuote: true, siteVisit: { quoteId: 'quote', invoiceNumber: 1201 } };
const newSeason = { isQuote: true, isSeasonalQuote: true, seasonal: true };
const seasonalTerms = { start_date: '2026-03-02', start_time: '09:00' } as SeasonalQuoteTerms;
const acceptedSeason = {
  initialClient: rae,
  initialQuote: { id: 'offer', items: [], status: 'sent' as const, accepted_at: '2026-02-01', seasonalTerms },
};

const shownBy = (w: ReturnType<typeof aWizard>) =>
  w.told.onClose.mock.calls.length ? 'closed' : (w.store.get().quoteStage ?? w.store.get().step);

test.each<[...Case, string, string | null]>([
  ['work that may repeat', crew, {}, 'frequency', 'Weekly'],
  ['a one-off', { isOneOff: true }, {}, 'date', null],
  ['a one-off with a crew', { ...crew, isOneOff: true }, {}, 'crew', null],
  ['more work for an invoice', {}, moreWork, 'date', null],
  ['the guide', {}, { onSkipGuide() {} }, 'date', null],
  ['a quote', { isQuote: true, isOneOff: true }, {}, 'visit_choice', 'Weekly'],
  ['a season of a one-off service', { ...newSeason, isOneOff: true }, {}, 'frequency', 'Weekly'],
  ['an accepted season', { isOneOff: true }, acceptedSeason, 'time', 'Weekly'],
  ['an accepted season with a crew', crew, acceptedSeason, 'crew', 'Weekly'],
])('after the service: %s', (_case, state, props, shown, frequency) => {
  const w = aWizard({ step: 'service', frequency: 'Weekly', ...state }, props);
  leaveService(w);
  expect([shownBy(w), w.store.get().frequency]).toEqual([shown, frequency]);
});

test.each<[...Case, string]>([
  ['the date', { step: 'date' }, {}, 'frequency'],
  ['the date, with a crew', { step: 'date', ...crew }, {}, 'crew'],
  ['the date of more work', { step: 'date' }, moreWork, 'service'],
  ['the service of a given client', { step: 'service' }, moreWork, 'closed'],
  ['the date of a moved visit that has its member', { step: 'date', ...crew }, moving('tom'), 'closed'],
  ["the date of nobody's moved visit", { step: 'date', ...crew }, moving(null), 'crew'],
  ["a site visit's date", { step: 'date', ...siteVisit }, {}, 'visit_choice'],
  ["a site visit's date, with a crew", { step: 'date', ...siteVisit, ...crew }, {}, 'crew'],
  ["a site visit's crew", { step: 'crew', ...siteVisit, ...crew }, {}, 'visit_choice'],
  ['the time while it saves', { step: 'time', saving: true }, {}, 'time'],
])('back from %s', (_case, state, props, shown) => {
  const w = aWizard(state, props);
  goBack(w);
  expect(shownBy(w)).toBe(shown);
});

test.each<[...Case, number]>([
  ['the date for a team of one', { step: 'date' }, {}, 80],
  ['the crew', { step: 'crew', ...crew }, {}, 67],
  ["a quote's service", { step: 'service', isQuote: true }, {}, 44],
  ["a site visit's date", { step: 'date', ...siteVisit }, {}, 80],
  ['the booked site visit', { ...siteVisit, quoteStage: 'visit_done' }, {}, 100],
  ["a season's client", newSeason, { seasonalMode: true }, 12],
  ["a season's review", { ...newSeason, step: 'review', ...crew }, { seasonalMode: true }, 85],
])('progress at %s', (_case, state, props, percent) => {
  expect(Math.round(progressPercent(aWizard(state, props)))).toBe(percent);
});

test("another client doesn't get the quote, its description, the address or the rhythm of the one before", () => {
  const own = {
    selectedQuoteId: 'quote',
    selectedLocationId: 'shop',
    frequency: 'Monthly (4w)',
    clientFrequency: 'Monthly (4w)',
  } as const;
  const chosen = { ...own, serviceName: 'Fence wash', notes: 'Both sides' };
  const w = aWizard({ client: rae, ...chosen, serviceNotes: 'Both sides' });
  chooseClient(w, rae);
  expect(w.store.get()).toMatchObject(chosen);
  chooseClient(w, lee);
  const nothing = Object.fromEntries(Object.keys(own).map((name) => [name, null]));
  expect(w.store.get()).toMatchObject({ serviceName: 'Fence wash', notes: '', ...nothing });
});

test('an accepted season keeps its quote and its day', () => {
  const w = aWizard({ selectedQuoteId: 'offer', date: '2026-03-02' }, acceptedSeason);
  chooseQuote(w, null);
  chooseCrew(w, 'tom', '2026-03-05');
  expect(w.store.get()).toMatchObject({ selectedQuoteId: 'offer', assignedTo: 'tom', date: '2026-03-02' });
});

test('the client is fixed once a quote is saved for them', () => {
  const w = aWizard({ client: rae });
  expect(canChangeClient(w)).toBe(true);
  w.store.set({ createdQuote: { id: 'quote', invoiceNumber: 1201, shareToken: 'token' } });
  expect(canChangeClient(w)).toBe(false);
});

test("an offline note's address is added to the notes once, and only where it is another", () => {
  const w = aWizard({ notes: 'Hedge 90 ' }, { bushData: { address: ' 4 HILL rd ' } });
  chooseClient(w, rae);
  expect(w.store.get().notes).toBe('Hedge 90 ');
  chooseClient(w, lee);
  chooseClient(w, lee);
  expect(w.store.get().notes).toBe('Hedge 90\nNote address: 4 HILL rd');
});

test('the guide holds the booking to a plain one-off until it is skipped', () => {
  const w = aWizard({ frequency: 'Weekly', isOneOff: false, isQuote: true }, { onSkipGuide() {} });
  expect(w.store.get()).toMatchObject({ frequency: null, isOneOff: true, isQuote: false });
  w.update({ visible: true, ...w.told });
  expect(w.store.get()).toMatchObject({ frequency: 'Weekly', isOneOff: false, isQuote: true });
});

test('a held receipt keeps the wizard on the time step, unchanged', () => {
  const w = aWizard({ recoveryDismissable: true });
  const receipt = { businessId: 'business', jobId: 'job', date: '2026-03-02', orderedIds: ['job'] };
  rememberOrderReceipt(w, receipt);
  goBack(w);
  toggleManualTime(w);
  expect(w.store.get()).toMatchObject({ step: 'time', manualTimeEnabled: false });
  rememberOrderReceipt(w, null);
  expect(w.store.get().recoveryDismissable).toBe(false);
});

test.each([
  [570, '', '09:30'],
  [null, '', '12:00'],
  [570, '2:30 pm', '14:30'],
  [570, '25:00', null],
])('the manual time, turned on at slot %s over "%s"', (start, manualTimeText, time) => {
  const w = aWizard({ selectedSlot: slotAt(start), manualTimeText, date: '2026-03-02' });
  toggleManualTime(w);
  expect(fixedStartTime(w)).toBe(time);
  expect(manualTimeError(w)).toBe(time ? null : 'Enter a valid time, such as 12 PM or 14:30.');
});

test("a time that the business's clocks skip doesn't lead on to the season's end", () => {
  const w = aWizard(
    { step: 'time', date: '2026-10-04', manualTimeEnabled: true, manualTimeText: '2:30' },
    { seasonalMode: true, timezone: 'Australia/Sydney' },
  );
  goToSeasonFinish(w);
  expect(w.store.get()).toMatchObject({ step: 'time', stepMessage: expect.any(String) });
});

test('a season runs six months, unless a finish after its first visit is chosen', () => {
  const w = aWizard(
    { ...newSeason, step: 'frequency', date: '2026-03-02', finish: '2026-03-01' },
    { seasonalMode: true },
  );
  leaveFrequency(w, { frequency: 'Weekly', endCondition: null, seasonal: true });
  goNext(w);
  goToSeasonFinish(w);
  expect(w.store.get()).toMatchObject({ step: 'seasonEnd', finish: '2026-09-02' });
  w.store.set({ finish: '2026-06-02' });
  goToSeasonFinish(w);
  expect(seasonVisitCount(w)).toBe(14);
});

test('leaving the agreed time is accepted for one slot only', () => {
  const w = aWizard({ selectedSlot: slotAt(555) }, acceptedSeason);
  expect(agreedTimeClashes(w)).toBe(false);
  w.store.set({ selectedSlot: slotAt(556) });
  expect(agreedTimeClashes(w)).toBe(true);
  w.store.set({ acknowledged: true });
  w.store.set({ selectedSlot: slotAt(556) });
  expect(w.store.get().acknowledged).toBe(true);
  w.store.set({ selectedSlot: slotAt(600) });
  expect(w.store.get().acknowledged).toBe(false);
});

test("a series' first visit takes the time of its extras too, a site visit only its own", () => {
  const line = (description: string) => ({ id: description, description, rate: 40, amount: 40 });
  const lines = [line('Mowing'), { ...line('Edges'), every_n_visits: 3, duration_min: 20 }];
  const w = aWizard({ lines, duration: '45' });
  expect(firstVisitMinutes(w)).toBe(45);
  w.store.set({ frequency: 'Weekly' });
  expect(firstVisitMinutes(w)).toBe(65);
  w.store.set(siteVisit);
  expect(firstVisitMinutes(w)).toBe(30);
});

test('slots are named after the stops that have an address', () => {
  const stop = (id: string, sort_order: number, address: string | null) => ({
    id,
    sort_order,
    address,
    created_at: '',
  });
  expect(slotAddresses([stop('c', 3, null), stop('b', 2, ' 9 Bay St '), stop('a', 1, ' ')])).toEqual({
    start: '9 Bay St',
    after_b: '9 Bay St',
  });
});

test.each([
  ['violates check constraint "jobs_frequency_check"', 'quickAdd.invalidFrequency'],
  ['duplicate key value violates unique constraint', 'quickAdd.duplicateJobForDate'],
  ['', 'quickAdd.saveJobFailed'],
] as const)('"%s" is told in plain words', (text, key) => {
  expect(friendlyError(text)).toBe(t(key));
});
