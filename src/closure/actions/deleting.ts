import { logger } from '@/core/logging/logger';
import { deleteJobRow } from '@/jobs/series/deleteJob';
import { without, withRow } from './rows';
import type { Change, Closure, ClosureJob } from './types';

export async function deleteJob(closure: Closure, job: ClosureJob): Promise<void> {
  const { setNotice, setUninvoicedJobs, setPendingJobs, onRefresh } = closure;
  function changeBoth(change: Change<ClosureJob>): void {
    setUninvoicedJobs(change);
    setPendingJobs(change);
  }

  setNotice(null);
  await deleteJobRow({
    job,
    feedback: { notify: (_title, message) => setNotice(message), toastMsg: setNotice },
    removeRow: ({ id }) => changeBoth(without(id)),
    restoreRow: (row) => (row.status === 'pending' ? setPendingJobs : setUninvoicedJobs)(withRow(row)),
    onSeasonalChanged: (outcome, planId) =>
      changeBoth(
        outcome === 'ended'
          ? (rows) => rows.filter(({ seasonal_plan_id }) => seasonal_plan_id !== planId)
          : without(job.id),
      ),
    refresh: () => void onRefresh?.(),
    onStart: () => logger.logEvent('job_deleted', { jobId: job.id }),
  });
}
