import { useSyncExternalStore } from 'react';
import { getBusinessToday } from '@/core/businessDay';
import { generateLocalUuid } from '@/core/net';
import { createListeners } from '@/core/store';
import { DEFAULT_DAY_START } from '@/core/clock';
import { SITE_VISIT_DEFAULT_MINUTES } from './quote/visitLengths';
import type { QuickAddProps, Wizard, WizardState, WizardStore } from './types';

/** The first-job guide is running, and this is its booking. */
export const isGuideMode = (props: QuickAddProps): boolean =>
  !!props.onSkipGuide && !props.jobToReschedule && !props.extraForInvoice;

/** The wizard's state when it opens, before the values for its mode are added. */
export const startingState = (props: QuickAddProps): WizardState => ({
  step: 'client',
  saving: false,
  stepMessage: null,
  bannerNotice: null,

  bookingId: generateLocalUuid(),
  sentService: null,
  client: null,
  serviceName: '',
  duration: '',
  notes: '',
  serviceNotes: '',
  lines: [],
  presets: [],
  clientNote: '',
  loadedClientNote: null,
  properties: [],
  resumedProperty: null,
  selectedLocationId: null,
  selectedQuoteId: null,
  bushNoteId: null,
  frequency: null,
  defaultFrequency: null,
  clientFrequency: null,
  isOneOff: isGuideMode(props),
  endCondition: null,
  seasonal: false,
  billingDay: 1,
  finish: null,

  operators: [],
  crewHomes: [],
  crewReady: false,
  assignedTo: null,
  homePos: undefined,
  routeDirection: undefined,
  date: props.viewingDate ?? getBusinessToday(),
  dateChosenOn: getBusinessToday(),
  dayStart: props.dayStartTime ?? DEFAULT_DAY_START,
  dayReady: false,
  scheduleUnavailable: false,
  dayCapacityMinutes: 480,
  dayJobs: [],
  existingJobs: [],
  slotOptions: [],
  selectedSlot: null,
  suggestedSlotKey: null,
  manualTimeEnabled: false,
  manualTimeText: '',
  acknowledged: false,

  seriesCandidate: null,
  seriesCheck: 'loading',
  seriesChoice: null,
  seriesRetries: 0,
  seriesMoveNeedsReview: false,
  seasonalSeriesNotice: null,
  seasonalSeriesCheck: 'loading',
  seasonalSeriesChoice: null,
  seasonalCheckedVisitId: null,
  seasonalSeriesRetries: 0,

  isQuote: false,
  isSeasonalQuote: false,
  quoteStage: null,
  quoteStatusText: '',
  quoteResult: null,
  quoteValidity: 'none',
  newQuoteId: generateLocalUuid(),
  createdQuote: null,
  siteVisit: null,
  siteVisitMinutes: SITE_VISIT_DEFAULT_MINUTES,
  siteVisitBusy: false,
  siteVisitDone: null,

  recoveryLoad: 'loading',
  orderReceipt: null,
  pendingSeasonal: null,
  leftovers: null,
  recoveryDismissable: false,
  finalizationFailure: null,
  draftEligible: false,
  draftOfferPending: false,
});

/** The first-job guide books a plain one-off job. The owner's own values return when the guide is skipped. */
const HELD_BY_GUIDE = {
  frequency: null,
  isOneOff: true,
  endCondition: null,
  seasonal: false,
  isQuote: false,
  isSeasonalQuote: false,
} satisfies Partial<WizardState>;

/** Merges a change, and applies the rules that hold for every change. */
function changed(state: WizardState, patch: Partial<WizardState>): WizardState {
  const next = { ...state, ...patch };
  if (next.orderReceipt) next.step = 'time';
  const [before, after] = [state.selectedSlot, next.selectedSlot];
  if (before?.key !== after?.key || before?.start_min !== after?.start_min)
    next.acknowledged = patch.acknowledged ?? false;
  return next;
}

/** Bookings read and change the state while they are being saved, so it lives outside React. */
export function createWizardStore(props: () => QuickAddProps): WizardStore {
  const { subscribe, notify } = createListeners();
  const shown = () => (isGuideMode(props()) ? { ...entered, ...HELD_BY_GUIDE } : entered);
  let entered = startingState(props());
  let state = shown();

  return {
    get: () => state,
    set(patch) {
      entered = changed(entered, patch);
      state = shown();
      notify();
    },
    subscribe,
  };
}

export const useWizardState = ({ store }: Wizard): WizardState =>
  useSyncExternalStore(store.subscribe, store.get);
