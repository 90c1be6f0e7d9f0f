import { isIsoDay } from '@/core/businessDay';
import { chooseDialog } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { getQueue } from '@/core/offline/queue';
import { t } from '@/i18n/messages';
import { normalizeFrequency } from '@/jobs/frequencies';
import {
  clearQuickAddDraft,
  type DraftRestorePlan,
  linesFromQuickAddDraft,
  loadQuickAddDraft,
  planQuickAddDraftRestore,
  type QuickAddDraft,
} from '../records/draft';
import { isGuideMode } from '../store';
import type { Wizard } from '../types';
import { fetchDayOfJob } from './openingData';

/**
 * Returns the stored draft if its job was saved, though the answer got lost. If that can't be checked, the draft is
 * offered as usual: it keeps the job's id, so no second job is booked.
 */
export async function findBookedDraft(): Promise<{ draft: QuickAddDraft; plan: DraftRestorePlan } | null> {
  const businessId = getCachedBusinessId();
  const draft = await loadQuickAddDraft();
  const plan = draft && planQuickAddDraftRestore(draft);
  const jobId = draft?.bookingId;
  if (!businessId || !plan || !jobId) return null;

  const date = await fetchDayOfJob(businessId, jobId).catch(() => null);
  if (!date) return null;
  const { bushNoteId } = draft;
  const orderReceipt = {
    businessId,
    jobId,
    date,
    orderedIds: [jobId],
    preserveCurrentOrder: true,
    bushNoteId,
    // The job's row was inserted with its quote's id.
    ...(draft.selectedQuoteId && { quoteId: draft.selectedQuoteId, quoteLinked: true }),
  };
  return { draft: { ...draft, date, orderReceipt }, plan };
}

/** Asks whether to go on with an interrupted booking. Never fails. */
export async function offerDraftRestore(w: Wizard): Promise<void> {
  await offer(w).catch(() => {});
  w.store.set({ draftOfferPending: false });
}

const RESUME = 0;
const START_FRESH = 1;

async function offer(w: Wizard): Promise<void> {
  if (!canOffer(w)) return;
  const draft = await loadQuickAddDraft();
  if (!draft) return;
  const plan = (await isQueued(draft)) ? null : planQuickAddDraftRestore(draft);
  if (!canOffer(w)) return;
  if (!plan) return clearQuickAddDraft();

  const answer = await chooseDialog({
    title: t('quickAdd.resumeUnfinishedTitle'),
    message: t('quickAdd.resumeUnfinishedBody'),
    items: [{ label: t('quickAdd.resume') }, { label: t('quickAdd.startFresh'), destructive: true }],
  });
  if (!canOffer(w)) return;
  const isForeign = draft.orderReceipt && draft.orderReceipt.businessId !== getCachedBusinessId();
  if (isForeign || answer === START_FRESH) await clearQuickAddDraft();
  else if (answer === RESUME) applyDraft(w, draft, plan);
}

function canOffer(w: Wizard): boolean {
  const { recoveryLoad, orderReceipt, pendingSeasonal } = w.store.get();
  return w.isOpen() && recoveryLoad === 'ready' && !orderReceipt && !pendingSeasonal;
}

/** Whether the draft's job is queued already: the app may have ended before it removed the draft. */
const isQueued = async ({ bookingId }: QuickAddDraft): Promise<boolean> =>
  (await getQueue()).some(({ entityId, op }) => op === 'CREATE' && entityId === bookingId);

export function applyDraft(w: Wizard, draft: QuickAddDraft, plan: DraftRestorePlan): void {
  const { bookingId, newQuoteId, date } = w.store.get();
  const { orderReceipt = null } = draft;
  const isGuided = isGuideMode(w.props);
  const leavesGuide =
    isGuided && (draft.isQuote || draft.seasonal || draft.isSeasonalQuote || draft.frequency);

  w.store.set({
    ...entriesOf(draft),
    client: plan.client,
    bookingId: orderReceipt?.jobId ?? draft.bookingId ?? bookingId,
    newQuoteId: draft.newQuoteId ?? newQuoteId,
    sentService: draft.sentService ?? null,
    orderReceipt,
    bushNoteId: orderReceipt?.bushNoteId ?? draft.bushNoteId ?? null,
    date: isIsoDay(draft.date) ? draft.date : date,
    step: plan.step === 3 && !isGuided ? 'frequency' : 'service',
    ...(leavesGuide && { bannerNotice: t('firstRun.restoredBooking') }),
  });
  if (leavesGuide) w.props.onSkipGuide?.();
}

const textIn = (stored: unknown): string => (typeof stored === 'string' ? stored : '');

const entriesOf = (draft: QuickAddDraft) => ({
  selectedLocationId: draft.selectedLocationId ?? null,
  resumedProperty: draft.selectedProperty ?? null,
  serviceName: textIn(draft.serviceName),
  duration: textIn(draft.duration),
  notes: textIn(draft.notes),
  serviceNotes: textIn(draft.serviceNotes),
  lines: linesFromQuickAddDraft(draft),
  frequency: normalizeFrequency(draft.frequency),
  defaultFrequency: normalizeFrequency(draft.defaultFrequency),
  isOneOff: !!draft.isOneOff,
  endCondition: draft.endCondition ?? null,
  seasonal: !!draft.seasonal,
  billingDay: draft.billingDay === 15 ? (15 as const) : (1 as const),
  isQuote: !!draft.isQuote,
  isSeasonalQuote: !!draft.isSeasonalQuote,
  selectedQuoteId: draft.selectedQuoteId ?? null,
  assignedTo: draft.assignedTo ?? null,
  manualTimeEnabled: draft.manualTimeEnabled === true,
  manualTimeText: textIn(draft.manualTimeText),
});
