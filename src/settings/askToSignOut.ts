import { signOutByHand } from '@/auth/signOut';
import { confirmDialog } from '@/core/dialogs';
import { getQueueStats } from '@/core/offline/queue';
import { pendingExpenseReviewActions } from '@/expenses/reviewQueue';
import { getClockWritesUnderWay } from '@/hours/clockQueue';
import { getHoursDrafts } from '@/hours/requests/store';
import { t } from '@/i18n/messages';
import { getUnsentPhotos } from '@/jobs/photos/retryQueue';
import { getOwnReanchors } from '@/jobs/series/reanchor';
import { getTapsUnderWay } from '@/jobs/writes/tapJournal';
import { getUnsavedVisits } from '@/timer/eventQueue';
import { CORRECTIONS, currentScope, readList, REMOVALS, type Scope } from '@/timer/store/lists';

export async function askToSignOut(source: string): Promise<void> {
  const member = currentScope();
  const signsOut = await confirmDialog({
    title: t('quickAdd.signOut'),
    message: t(member && (await hasUnsent(member)) ? 'settings.signOutUnsent' : 'settings.signOutConfirm'),
    confirmText: t('quickAdd.signOut'),
    destructive: true,
  });
  if (signsOut) await signOutByHand(source);
}

/**
 * Whether anything that the member has done still waits on this phone. What the backend has refused for good doesn't
 * count. A list that can't be read counts as empty.
 */
async function hasUnsent(member: Scope): Promise<boolean> {
  const { user, business } = member;
  const { queued, errors } = await getQueueStats();
  const lists = await Promise.allSettled([
    getTapsUnderWay(),
    getClockWritesUnderWay(user),
    getOwnReanchors(),
    getUnsentPhotos(),
    getHoursDrafts(),
    getUnsavedVisits(user, business),
    readList(REMOVALS, member),
    readList(CORRECTIONS, member).then((corrections) => corrections.filter(({ issue }) => !issue)),
    pendingExpenseReviewActions(user, business).then((reviews) =>
      reviews.filter(({ status }) => status === 'queued'),
    ),
  ]);
  return queued + errors > 0 || lists.some((list) => list.status === 'fulfilled' && list.value.length > 0);
}
