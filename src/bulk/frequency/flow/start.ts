/*
 * Carries a checked plan to the server, either as a new change or as the rest of a paused one, and
 * then hands over to the progress loop. Both ways run inside `runAction`, which blocks a second
 * tap and shows failures. The marks on the store remember across attempts whether a start is in
 * doubt and which request id it used.
 */
import { toast } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { isOnline } from '@/jobs/writes/turns';
import { newRequestId, resumeChange, startChange, submitItems } from '../frequencyData';
import type { FrequencyChangePlan, FrequencyChangeStart } from '../types';
import { removeDraft } from './draft';
import { runAction } from './failures';
import { followChange, openChange } from './progress';
import type { FlowStore } from './store';

/**
 * Shared by all openings, unlike the store: a reopened sheet must be able to wait for a start that
 * the previous one sent.
 */
let latestStart: Promise<unknown> = Promise.resolve();

/** A change may still be starting after its sheet has closed. Wait for this before showing a change or a draft. */
export const whenStartEnded = (): Promise<unknown> => latestStart;

export const confirmPlan = (store: FlowStore, plan: FrequencyChangePlan, target: string): Promise<void> =>
  runAction(store, async () => {
    const { continuing } = store.get();
    if (continuing) return resumeWithPlan(store, continuing, plan);

    // The promise is stored before it is awaited, and covers the removal of the draft too. A
    // reload that waits for it therefore doesn't read the draft of a change that has just started.
    const start = sendStart(store, plan, target);
    latestStart = start.catch(() => {}); // the failure is reported through the await below
    const answer = await start;
    if (!store.marks.isOpen) return;
    if (answer === 'offline') return store.set({ actionError: t('changeFrequency.offline') });
    if (!answer.change_id) return store.set({ actionError: t('changeFrequency.reason.error') });
    // A refusal that carries an id still leads to a change, so that one is opened instead of an
    // error being shown.
    if (answer.refused) toast(t('changeFrequency.alreadyRunning'));
    await openChange(store, answer.change_id);
  });

async function sendStart(
  store: FlowStore,
  plan: FrequencyChangePlan,
  target: string,
): Promise<FrequencyChangeStart | 'offline'> {
  const { marks } = store;
  const { rule } = store.get();
  const wasInDoubt = marks.mayHaveStarted;
  // Set before the online check, so that closing the sheet during the check doesn't announce a
  // saved draft.
  marks.mayHaveStarted = true; // stays true if the answer is lost
  if (!(await isOnline())) {
    // Nothing was sent this time, but an earlier start may still be unanswered, so the old value
    // returns rather than false.
    marks.mayHaveStarted = wasInDoubt;
    return 'offline';
  }
  marks.requestId ??= newRequestId();
  const answer = await startChange(marks.requestId, target, rule, submitItems(plan));
  marks.mayHaveStarted = false;

  const { items, earlier, later, overDays } = plan;
  const counts = { count: items.length, earlier, later, over: overDays.length };
  logger.logEvent('frequency_change_started', { ...counts, target, rule });

  const hasStarted = !!answer.change_id && !answer.refused;
  if (hasStarted) marks.hasChanged = true;
  // If the start was refused after the sheet had closed, the draft stays: nobody has seen the refusal.
  if (hasStarted || (answer.change_id && marks.isOpen)) {
    // Comes before the removal, because `keepDraft` would otherwise be free to write the draft
    // again when the sheet closes.
    store.set({ ownsDraft: false });
    await removeDraft(store.get());
  }
  return answer;
}

async function resumeWithPlan(store: FlowStore, changeId: string, plan: FrequencyChangePlan): Promise<void> {
  if (!(await isOnline())) return store.set({ actionError: t('changeFrequency.offline') });
  const change = await resumeChange(changeId, submitItems(plan));
  store.set({ change, continuing: null, step: 'progress' });
  // Not awaited: the loop can last as long as the change runs, and `busy` would stay set
  // meanwhile, so that a tap on pause would be ignored.
  void followChange(store, changeId);
}
