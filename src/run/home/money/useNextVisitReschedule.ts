import { useIsFocused } from '@react-navigation/native';
import { useEffect } from 'react';
import { toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { formatJobFromDB } from '@/jobs/job';
import type { HomeScope } from '../scope';
import { withEmptyCardFacts } from '../skippedWindow';
import { fetchPendingJob } from './moneyReads';

/** Opens the booking wizard to move the visit that the route's `openRescheduleJobId` names. */
export function useNextVisitReschedule({ data, modals, navigation }: HomeScope, jobId?: string): void {
  const { openReschedule } = modals;
  const isReady = useIsFocused() && !!data.userProfile;

  useEffect(() => {
    if (!jobId || !isReady) return;
    let isCurrent = true;
    const sayFailed = () => toastError(t('invoiceWizard.nextVisitLookupFailed'));

    async function openNextVisitReschedule(businessId: string, id: string): Promise<void> {
      const row = await fetchPendingJob(businessId, id);
      if (!isCurrent) return;
      if (row) openReschedule(withEmptyCardFacts(formatJobFromDB(row)));
      else sayFailed();
      navigation.setParams({ openRescheduleJobId: undefined });
    }

    const businessId = getCachedBusinessId();
    if (!businessId) return sayFailed();
    // After a failed read the param stays, so that the screen's next focus tries again.
    openNextVisitReschedule(businessId, jobId).catch(() => isCurrent && sayFailed());
    return () => void (isCurrent = false);
  }, [jobId, isReady, openReschedule, navigation]);
}
