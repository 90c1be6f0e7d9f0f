import { isMileageCountry } from '@/utils/mileage/country';
import type { MileageContext } from '@/utils/mileage/records';
import { armMileageRecorder } from '@/utils/mileage/recorder/control';
import { isRecorderOptedIn, recorderStatus } from '@/utils/mileage/recorder/gate';
import { readMileageStatus } from '@/utils/mileage/status';
import { businessToday } from '@/utils/mileage/totals';
import { usesKm } from '@/utils/mileage/units';
import { useRecorderSwitch } from './useRecorderSwitch';

/** Whether this phone records the owner's drives, and the way to switch on what is missing. Null for others. */
export function useRecorderStatus(ctx: MileageContext | null) {
  const isOwners = ctx?.role === 'owner' && isMileageCountry(ctx.country);
  return useRecorderSwitch(isOwners, async () => {
    if (!ctx) return null;
    const status = await readMileageStatus();
    // The next return to the app arms it again.
    armForToday(ctx).catch(() => {});
    return status;
  });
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
