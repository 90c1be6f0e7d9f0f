import { signOutByHand } from '@/auth/signOut';
import { getNotes, isUnbooked } from '@/booking/notes/journal';
import { confirmDialog } from '@/core/dialogs';
import { withTimeout } from '@/core/net';
import type { KeptListName } from '@/core/offline/keptList';
import { getQueueStats } from '@/core/offline/queue';
import { pendingExpenseReviewActions } from '@/expenses/reviewQueue';
import { loadOutbox } from '@/help/support/outbox';
import { getClockWritesUnderWay } from '@/hours/clockQueue';
import { getHoursDrafts } from '@/hours/requests/store';
import { t, type TextKey } from '@/i18n/messages';
import { getUnsentPhotos } from '@/jobs/photos/retryQueue';
import { getOwnReanchors } from '@/jobs/series/reanchor';
import { getTapsUnderWay } from '@/jobs/writes/tapJournal';
import { readSetAsideLocal } from '@/tax/setAsideStore';
import { getUnsavedVisits } from '@/timer/eventQueue';
import { CORRECTIONS, currentScope, readList, REMOVALS, type Scope } from '@/timer/store/lists';
import { settingsStore } from './screen/store';

/** How long the question waits for edited settings to be saved. */
const SAVE_MS = 2000;

/** Finds what the member has done that waits on this phone. What the backend has refused for good doesn't count. */
type Find = (member: Scope) => Promise<readonly unknown[]>;

const UNSENT: Record<KeptListName, Find> & Record<string, Find> = {
  '@pending_reanchors': getOwnReanchors,
  AUTOTIMER_CORRECTIONS: async (member) =>
    (await readList(CORRECTIONS, member)).filter(({ issue }) => !issue),
  AUTOTIMER_EVENT_QUEUE: ({ user, business }) => getUnsavedVisits(user, business),
  AUTOTIMER_REMOVALS: (member) => readList(REMOVALS, member),
  AUTOTIMER_VISITS: async () => [], // a copy of the backend's rows
  PHOTO_RETRY_QUEUE: getUnsentPhotos,
  tavrel_taps_under_way: getTapsUnderWay,
  clockWrites: ({ user }) => getClockWritesUnderWay(user),
  expenseReviews: async ({ user, business }) =>
    (await pendingExpenseReviewActions(user, business)).filter(({ status }) => status === 'queued'),
  hoursDrafts: getHoursDrafts,
  offlineNotes: async () => (await getNotes()).filter(isUnbooked),
  supportMessages: loadOutbox,
  taxPercentage: async ({ user, business }) =>
    [await readSetAsideLocal(business, user)].filter(({ pctDirty }) => pctDirty),
};

export async function askToSignOut(source: string): Promise<void> {
  const signsOut = await confirmDialog({
    title: t('quickAdd.signOut'),
    message: t(await questionKey()),
    confirmText: t('quickAdd.signOut'),
    destructive: true,
  });
  if (signsOut) await signOutByHand(source);
}

async function questionKey(): Promise<TextKey> {
  const settings = settingsStore();
  await withTimeout(settings.runSettingsSave(), SAVE_MS).catch(() => {});
  if (settings.isDirty()) return 'settings.signOutUnsaved';
  return (await hasUnsent()) ? 'settings.signOutUnsent' : 'settings.signOutConfirm';
}

/** A list that can't be read counts as empty. */
export async function hasUnsent(): Promise<boolean> {
  const member = currentScope();
  if (!member) return false;
  const { queued, errors } = await getQueueStats();
  const found = await Promise.allSettled(Object.values(UNSENT).map((find) => find(member)));
  return queued + errors > 0 || found.some((list) => list.status === 'fulfilled' && list.value.length > 0);
}
