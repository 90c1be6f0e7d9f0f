import { useEffect } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy, useOneAtATime } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { toastError, toastSuccess } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { onAppStateChange } from '@/platform/appState';
import { isMileageCountry } from '@/utils/mileage/country';
import type { MileageContext } from '@/utils/mileage/records';
import { armMileageRecorder } from '@/utils/mileage/recorder/control';
import { isRecorderOptedIn, recorderStatus } from '@/utils/mileage/recorder/gate';
import { readMileageStatus } from '@/utils/mileage/status';
import { businessToday } from '@/utils/mileage/totals';
import { usesKm } from '@/utils/mileage/units';
import { useMileageEnable } from './offer/useMileageEnable';

/** Whether this phone records the owner's drives, and the way to switch on what is missing. Null for others. */
export function useRecorderStatus(ctx: MileageContext | null) {
  const { run, resume, sheet } = useMileageEnable();
  const [isTurningOn, whileTurningOn] = useBusy();
  const isOwners = ctx?.role === 'owner' && isMileageCountry(ctx.country);

  const read = useStableCallback(async () => {
    if (!ctx) return null;
    const status = await readMileageStatus();
    // The next return to the app arms it again.
    armForToday(ctx).catch(() => {});
    return status;
  });
  const { data: status = null, reload } = useLoad(async () => (isOwners ? read() : null), [read, isOwners]);

  const goOn = useOneAtATime(async () => {
    // The owner may come from the system settings, to which switching on had sent them.
    if (status?.cause === 'permission' || status?.cause === 'location_off') await resume();
    await reload();
  });
  const onReturn = useStableCallback(() => isOwners && void goOn());
  useEffect(() => onAppStateChange((state) => state === 'active' && onReturn()), [onReturn]);

  return {
    status,
    isTurningOn,
    turnOn: () =>
      void whileTurningOn(async () => {
        const { kind } = await run();
        if (kind === 'on') toastSuccess(t('mileage.offerOnToast'));
        if (kind === 'failed') toastError(t('mileage.saveFailed'));
        await reload();
      }),
    /** The screen must draw it. */
    sheet,
  };
}

async function armForToday({ country, tz, start }: MileageContext): Promise<void> {
  if (!(await isRecorderOptedIn()) || (await recorderStatus()) !== 'ok') return;
  await armMileageRecorder({
    date: businessToday(tz),
    tz,
    start: start && start.point,
    km: usesKm(country),
  });
}
