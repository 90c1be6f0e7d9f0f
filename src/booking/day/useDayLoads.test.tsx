import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { logger } from '@/core/logging/logger';
import type { SeasonalQuoteTerms } from '../../../supabase/functions/_shared/invoices/seasonTerms';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { aWizard } from '../../../tests/support/wizard.ts';
import type { OpenableWizard } from '../wizard';
import type { QuickAddOrderReceipt } from '../records/orderReceipt';
import type { QuickAddProps, Wizard, WizardState } from '../types';
import { dropDayRead, fetchDayContext } from './dayContext';
import { useDayLoads } from './useDayLoads';

const backend = freshBackend();
freshPhone(backend);
const { owner, office, crew } = people;

const [MONDAY, TUESDAY] = ['2097-03-04', '2097-03-05'];
const JOBS = { method: 'GET', path: '/rest/v1/jobs' };
const place = { lat: -27.47, lng: 153.02 };
const client = aClient(place);
const onMonday = (sort_order: number, assigned_to: string | null) =>
  aJob({ client_id: client.id, scheduled_date: MONDAY, duration_minutes: 60, sort_order, assigned_to });
const [nobodys, omars, coras] = [onMonday(1, null), onMonday(2, office.id), onMonday(3, crew.id)];

beforeAll(async () => {
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [nobodys, omars, coras]);
  await backend.insert('user_schedules', [{ user_id: owner.id, day_of_week: 1, max_minutes: 330 }]);
});
afterEach(cleanup);

function open(start: Partial<WizardState> = {}, props: Partial<QuickAddProps> = {}) {
  const w = aWizard({ step: 'time', client, date: MONDAY, duration: '45', ...start }, props);
  const { rerender } = renderHook(() => useDayLoads(w));
  return {
    w,
    rerender,
    state: w.store.get,
    set: (patch: Partial<WizardState>) => act(() => w.store.set(patch)),
    ready: () => waitFor(() => expect(w.store.get().dayReady).toBe(true)),
  };
}

const idsOf = (jobs: { id: string }[]) => jobs.map(({ id }) => id);

function readTuesday(w: Wizard) {
  w.store.set({ date: TUESDAY });
  return fetchDayContext(w);
}

test('a day is read with its weekday’s capacity, and the suggestion is selected', async () => {
  const { state, set, ready } = open({ step: 'service' });
  set({ step: 'date' });
  await ready();
  expect(
    state()
      .slotOptions.map(({ key }) => key)
      .sort(),
  ).toEqual(['start', 'end', `after_${nobodys.id}`, `after_${omars.id}`].sort());
  expect(state().selectedSlot!.key).toBe(state().suggestedSlotKey);
  expect(state().dayCapacityMinutes).toBe(330);
  expect(backend.faults.requests(JOBS)).toHaveLength(1);

  set({ date: TUESDAY });
  expect(state()).toMatchObject({ dayReady: false, selectedSlot: null, slotOptions: [] });
  await ready();
  expect(state()).toMatchObject({ dayJobs: [], dayCapacityMinutes: 400, selectedSlot: { key: 'start' } });
});

test('with a crew, the job is placed in the member’s run, from the member’s home', async () => {
  const crewHomes = [
    { user_id: office.id, display_name: 'Omar', homePos: place },
    { user_id: crew.id, display_name: 'Cora', homePos: { lat: -27.8, lng: 153.02 } },
  ];
  const { state, set, ready } = open({ crewHomes, assignedTo: crew.id });
  const firstDrive = () => state().slotOptions.find(({ key }) => key === 'start')!.travel_minutes;
  await ready();
  expect(idsOf(state().dayJobs)).toEqual(idsOf([nobodys, omars, coras]));
  expect(idsOf(state().existingJobs)).toEqual(idsOf([nobodys, coras]));
  expect(state().slotOptions.find(({ key }) => key === 'end')!.insertIndex).toBe(2);
  const fromCoras = firstDrive();

  set({ assignedTo: office.id });
  await ready();
  expect(idsOf(state().existingJobs)).toEqual(idsOf([nobodys, omars]));
  expect(firstDrive()).toBeLessThan(fromCoras);
});

test('the member’s run takes the place of the whole day once the team is read', async () => {
  const { state, set, ready } = open({ step: 'date', assignedTo: crew.id });
  await ready();
  expect(state().existingJobs).toHaveLength(3);
  set({ crewHomes: [office, crew].map(({ id }) => ({ user_id: id, display_name: null })) });
  await ready();
  expect(idsOf(state().existingJobs)).toEqual(idsOf([nobodys, coras]));
});

test('a visit that is being moved isn’t in its own way', async () => {
  const jobToReschedule = { id: omars.id } as QuickAddProps['jobToReschedule'];
  const { state, ready } = open({}, { jobToReschedule });
  await ready();
  expect(idsOf(state().dayJobs)).toEqual(idsOf([nobodys, coras]));
});

test('a slot that doesn’t fit the day stays chosen until an input really changes', async () => {
  const { state, set, ready, rerender } = open({ duration: '300' });
  await ready();
  expect(state().suggestedSlotKey).toBe('end');
  const first = state().slotOptions.find(({ key }) => key === 'start')!;
  expect(first.flags).toContain('manual');

  set({ selectedSlot: first });
  set({ client: { ...client }, crewHomes: [], existingJobs: [...state().existingJobs], stepMessage: 'Busy' });
  rerender();
  expect(state()).toMatchObject({ dayReady: true, selectedSlot: first });

  set({ manualTimeEnabled: true, manualTimeText: '11:00' });
  expect(state().selectedSlot!.key).toBe('end');
});

test('a manual time rebuilds the slots without a read, and keeps a chosen one that fits', async () => {
  const { state, set, ready } = open();
  await ready();
  set({ selectedSlot: state().slotOptions.find(({ key }) => key === `after_${nobodys.id}`) });
  set({ manualTimeEnabled: true, manualTimeText: '9:30 am' });
  expect(state().selectedSlot).toMatchObject({ key: `after_${nobodys.id}`, start_min: 570 });
  expect(backend.faults.requests(JOBS)).toHaveLength(1);
});

test('the slot nearest to an agreed time is selected', async () => {
  const seasonalTerms = { start_time: '09:40' } as SeasonalQuoteTerms;
  const initialQuote = { id: 'offer', items: [], status: 'sent' as const, accepted_at: null, seasonalTerms };
  const { state, ready } = open({}, { initialQuote });
  await ready();
  expect(state().selectedSlot!.key).toBe(`after_${omars.id}`);
  expect(state().suggestedSlotKey).not.toBe(state().selectedSlot!.key);
});

test('a day that can’t be read is booked unchecked, until a retry reads it', async () => {
  const logged = vi.spyOn(logger, 'logEvent');
  backend.faults.next(JOBS, { status: 400, body: { code: 'XX000', message: 'x'.repeat(100) } });
  const { w, state, set, ready } = open();
  await ready();
  expect(state()).toMatchObject({
    scheduleUnavailable: true,
    slotOptions: [{ key: 'unchecked-end' }],
    selectedSlot: { sort_order: 1_000_000, start_min: null },
    suggestedSlotKey: 'unchecked-end',
  });
  expect(logged).toHaveBeenCalledWith('quickadd_day_context_failed', { reason: 'x'.repeat(80) });

  set({ manualTimeEnabled: true, manualTimeText: '09:30' });
  expect(state().selectedSlot).toMatchObject({ fixed_start_time: '09:30', start_min: 570, end_min: 615 });

  await act(() => fetchDayContext(w));
  expect(state().scheduleUnavailable).toBe(false);
  expect(state().slotOptions).toHaveLength(4);
});

test.each<[string, (w: OpenableWizard) => unknown]>([
  ['another day was read', readTuesday],
  ['it was dropped', dropDayRead],
  ['the wizard was closed', (w) => w.hide()],
])('a late answer changes nothing once %s', async (_case, meanwhile) => {
  const held = backend.faults.next(JOBS, 'late-answer');
  const w = aWizard({ client, date: MONDAY, duration: '45' });
  const late = fetchDayContext(w);
  await waitFor(() => expect(backend.faults.requests(JOBS)).toHaveLength(1));
  await meanwhile(w);
  const before = w.store.get();
  held.release();
  await late;
  expect(w.store.get()).toBe(before);
});

test('a saved booking keeps its slot, also when its receipt is let go', async () => {
  const { w, state, set, ready } = open();
  await ready();
  const { selectedSlot } = state();
  set({ orderReceipt: { jobId: coras.id } as QuickAddOrderReceipt });
  await act(() => fetchDayContext(w));
  set({ orderReceipt: null });
  expect(state()).toMatchObject({ dayReady: true, selectedSlot });
  expect(backend.faults.requests(JOBS)).toHaveLength(1);
});
