import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { isOfflineFailure } from '@/core/net';
import { t } from '@/i18n/messages';
import { writeJob } from '@/jobs/writes/writeJob';
import { pulseSelection } from '@/platform/haptics';
import { skipChange } from '@/jobs/skipChange';
import { skipSeasonalVisitOnline } from '@/jobs/series/billingSeason';
import { whileTakenOut } from './rows';
import type { Closure, ClosureJob } from './types';

const WRITE_MS = 8000;

export async function skipVisit(closure: Closure, visit: ClosureJob): Promise<void> {
  const { setNotice, setPendingJobs, onRefresh } = closure;
  setNotice(null);
  logger.logEvent('closure_job_skipped', { jobId: visit.id });
  pulseSelection();
  if (await whileTakenOut(closure, setPendingJobs, visit, () => skip(visit), 'dayClosure.skipJobFailed')) {
    onRefresh?.();
  }
}

async function skip(visit: ClosureJob): Promise<void> {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error(t('common.connectionRetry'));
  const skip_reason = t('jobCard.skipReasonCatchup');
  if (visit.seasonal_plan_id) {
    return skipSeasonalVisitOnline(visit, businessId, skip_reason).catch((failure: unknown) => {
      throw isOfflineFailure(failure) ? new Error(t('common.connectionRetry')) : failure;
    });
  }
  const written = await writeJob(skipChange(visit, skip_reason), { ms: WRITE_MS });
  if (written === 'refused') throw new Error(t('phase3.bookingChanged'));
}
