import { logger } from '@/core/logging/logger';
import { deleteJobRow } from '@/jobs/series/deleteJob';
import { withoutRow, appendRow } from './rows';
import type { RowsChange, Closure, ClosureJob } from './types';

export async function deleteJob(closure: Closure, job: ClosureJob): Promise<void> {
  const { setNotice, setUninvoicedJobs, setPendingJobs, onRefresh } = closure;
  function changeBoth(change: RowsChange<ClosureJob>): void {
    setUninvoicedJobs(change);
    setPendingJobs(change);
  }

  setNotice(null);
  await deleteJobRow({
    job,
    feedback: { notify: (_title, message) => setNotice(message), toastMsg: setNotice },
    removeRow: ({ id }) => changeBoth(withoutRow(id)),
    restoreRow: (row) => (row.status === 'pending' ? setPendingJobs : setUninvoicedJobs)(appendRow(row)),
    onSeasonalChanged: (outcome, planId) =>
      changeBoth(
        outcome === 'ended'
          ? (rows) => rows.filter(({ seasonal_plan_id }) => seasonal_plan_id !== planId)
          : withoutRow(job.id),
      ),
    refresh: () => void onRefresh?.(),
    onStart: () => logger.logEvent('job_deleted', { jobId: job.id }),
  });
}
