import { confirmDialog, longToast } from '@/core/dialogs';
import { t, type TextKey } from '@/i18n/messages';
import { notifyCrewI18n } from '@/core/notices';
import { SweepRefusedError } from '../series/laterVisits';
import { reanchorSeries, copyToLaterVisits } from '../series/reanchor';
import { clientIdOf, clientNameOf, canEditDayAndPlace } from './edit';
import { hasChangesToCopy } from './visitUpdate';
import { needsRebuild, EditRefused, queueForAll, renewalIntent, type Save, seriesIntent } from './writeVisit';

/**
 * Updates the later visits of a series after one visit was saved. Does nothing if the visit's move has already updated
 * them.
 */
export async function renewSeries(save: Save): Promise<void> {
  const { editing, changes, isForAll } = save;
  const { job, edit } = editing;
  if (!canEditDayAndPlace(editing) || !clientIdOf(job)) return;
  if (changes.date && (changes.frequency || isForAll)) return;
  if (needsRebuild(save)) await reanchorSeries(seriesIntent(save));
  if (changes.frequency || isForAll || !edit.frequency || changes.fixedTime) return;
  const shared = job.seasonal_plan_id ? withCrewAlone(save) : save;
  if (!hasChangesToCopy(shared.update, shared.changes) || !(await askForFutureVisits())) return;
  const renewed = await copyToLaterVisits(renewalIntent(shared)).catch((failure) => {
    throw failure instanceof SweepRefusedError
      ? new EditRefused(t('quickAdd.futureVisitsUnchanged'))
      : failure;
  });
  if (renewed === 'queued') longToast(t('quickAdd.seriesMovePending'));
}

/** `renewSeries` for a change that waits on the phone. */
export async function queueForSeries(save: Save): Promise<void> {
  const { editing, changes, update, isForAll } = save;
  const { job, edit } = editing;
  if (!canEditDayAndPlace(editing) || !clientIdOf(job)) return;
  if (!edit.frequency || job.seasonal_plan_id) return;
  if (changes.frequency || changes.fixedTime || isForAll) return;
  if (hasChangesToCopy(update, changes) && (await askForFutureVisits())) await queueForAll(save);
}

/** In a season, the crew is copied to later visits, but not the work: that was agreed with the client. */
const withCrewAlone = ({ update, ...save }: Save): Save => ({
  ...save,
  changes: { ...save.changes, template: false },
  update: Object.fromEntries(
    Object.entries(update).filter(([column]) => ['assigned_to', 'helper_id', 'sort_order'].includes(column)),
  ),
});

const askForFutureVisits = (): Promise<boolean> =>
  confirmDialog({
    title: t('jobCard.applyFutureTitle'),
    message: t('jobCard.applyFutureBody'),
    confirmText: t('jobCard.allFutureVisits'),
    cancelText: t('jobCard.justThisVisit'),
  });

/** Notifies the job's new lead and the former lead. */
export function tellLeads({ editing: { job, edit }, changes }: Save): void {
  if (!changes.assignee) return;
  const tell = (memberId: string | null | undefined, titleKey: TextKey, date?: string | null) => {
    if (!memberId) return;
    const params = {
      client: clientNameOf(job) || t('dayClosure.unknown'),
      service: edit.serviceName || t('dayClosure.service'),
      date: date || '',
    };
    const notice = { titleKey, bodyKey: 'push.jobLine', params } as const;
    const fallbacks = { fallbackTitle: t(titleKey), fallbackBody: t('push.jobLine', params) };
    notifyCrewI18n(memberId, { ...notice, ...fallbacks }, { screen: 'OperatorHome' });
  };
  tell(edit.assignedTo, 'push.newJobTitle', edit.date);
  tell(job.assigned_to, 'push.jobRemovedTitle', job.scheduled_date);
}
