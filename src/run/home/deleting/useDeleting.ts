/*
 * Keeps the ticks, the ids of deleted visits and a key that has the skipped list read again, and
 * offers two deletes on top of them. The list, less the hidden ids and what the filter leaves out,
 * is `visibleSkipped`, from which the delete of ticked visits takes its ids. That delete updates
 * all three states, loads the day and only then reports what stayed, so the dialog stands over a
 * list that is already right.
 */
import { useCallback, useMemo, useState } from 'react';
import { toastError } from '@/core/dialogs';
import { useBusy } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import type { HomeScope } from '../scope';
import { selectedSkippedJobs, useRollingSkipped } from '../skippedWindow';
import { isInFilter } from '@/scheduling/runLead';
import { deleteFromRun } from './deleteFromRun';
import { confirmSkippedDelete, deleteSkipped, reportKeptSkippedVisits } from './deleteSkipped';

export type Deleting = ReturnType<typeof useDeleting>;

/**
 * Both states start with this one set, so a change has to build a new set and leave it untouched.
 */
const NO_IDS: ReadonlySet<string> = new Set();

/** Deletes jobs of the run, and holds the Skipped tab's visits and ticks. */
export function useDeleting(scope: HomeScope) {
  const { data, filter } = scope;
  const [selectedSkippedIds, setSelectedSkippedIds] = useState(NO_IDS);
  // Deleted visits. The tab hides them, as its list may have been read before they were deleted.
  const [hiddenSkippedIds, setHiddenSkippedIds] = useState(NO_IDS);
  // Added to the load count below. Counts of 0 and 1 both give 1, so the end of the first load
  // causes no second read, while raising this key by one does.
  const [skippedRefreshKey, setSkippedRefreshKey] = useState(0);
  const [skippedDeleteBusy, whileDeleting] = useBusy();

  // Reads during the first load, and again after each later one.
  const skipped = useRollingSkipped(data.rawJobs, Math.max(data.loadCount, 1) + skippedRefreshKey);
  const visibleSkipped = useMemo(
    () => skipped.filter((job) => !hiddenSkippedIds.has(job.id) && isInFilter(job, filter)),
    [skipped, hiddenSkippedIds, filter],
  );

  const toggleSkipped = useCallback((id: string) => {
    setSelectedSkippedIds((before) => {
      const ids = new Set(before);
      // `delete` returns false if the id wasn't there, and then it is added.
      if (!ids.delete(id)) ids.add(id);
      return ids;
    });
  }, []);

  async function deleteAfterAsking(ids: string[]): Promise<void> {
    if (data.isOffline) return toastError(t('home.deleteSkippedOffline'));
    const businessId = getCachedBusinessId();
    if (!businessId) return toastError(t('home.noUserFound'));
    if (!(await confirmSkippedDelete(businessId, ids))) return;

    const result = await deleteSkipped(businessId, ids);
    setHiddenSkippedIds((before) => new Set([...before, ...result.deleted]));
    setSelectedSkippedIds(new Set(result.kept));
    setSkippedRefreshKey((key) => key + 1);
    await data.fetchRemoteData();
    await reportKeptSkippedVisits(result);
  }

  const deleteSelectedSkipped = useStableCallback(async () => {
    // Fixed before the question, so a tick that changes while the dialog is open doesn't alter
    // what is deleted.
    const ids = selectedSkippedJobs(visibleSkipped, selectedSkippedIds).map(({ id }) => id);
    if (!ids.length) return;
    // A visit that fails becomes an outcome and doesn't end up in the `catch`; a failed read
    // before the question does.
    try {
      await whileDeleting(() => deleteAfterAsking(ids));
    } catch {
      toastError(t('home.deleteSkippedError', { count: ids.length }));
    }
  });

  const deleteJobFromRun = useStableCallback(async (jobId: string) => {
    // The Skipped tab shows visits of other days too.
    const job = [...data.rawJobs, ...skipped].find(({ id }) => id === jobId);
    // A job in neither list is still tried, by its id alone.
    if (!(await deleteFromRun(scope, job ?? { id: jobId }))) return;
    setHiddenSkippedIds((before) => new Set([...before, jobId]));
  });

  return {
    deleteJobFromRun,
    visibleSkipped,
    selectedSkippedIds,
    setSelectedSkippedIds,
    toggleSkipped,
    skippedDeleteBusy,
    deleteSelectedSkipped,
  };
}
