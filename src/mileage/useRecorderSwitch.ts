import { useEffect } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy, useOneAtATime } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { toastError, toastSuccess } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { onAppStateChange } from '@/platform/appState';
import type { MileageStatus } from '@/utils/mileage/status';
import { useMileageEnable } from './offer/useMileageEnable';

/** The state of this phone's recorder, and how to switch it on. Only the owner's phone has a recorder. */
export function useRecorderSwitch<Status extends MileageStatus>(
  isOwners: boolean,
  readStatus: () => Promise<Status | null>,
) {
  const { run, resume, sheet } = useMileageEnable();
  const [isBusy, whileBusy] = useBusy();
  const read = useStableCallback(readStatus);
  const { data: status = null, reload } = useLoad(async () => (isOwners ? read() : null), [read, isOwners]);

  const goOn = useOneAtATime(async () => {
    // The owner may be back from the system settings.
    if (status?.cause === 'permission' || status?.cause === 'location_off') await resume();
    await reload();
  });
  const onReturn = useStableCallback(() => isOwners && void goOn());
  useEffect(() => onAppStateChange((state) => state === 'active' && onReturn()), [onReturn]);

  return {
    status,
    reload,
    isBusy,
    whileBusy,
    turnOn: () =>
      void whileBusy(async () => {
        const { kind } = await run();
        if (kind === 'on') toastSuccess(t('mileage.offerOnToast'));
        if (kind === 'failed') toastError(t('mileage.saveFailed'));
        await reload();
      }),
    /** The screen must render it. */
    sheet,
  };
}
