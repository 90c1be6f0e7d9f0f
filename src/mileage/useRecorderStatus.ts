import type { MileageContext } from '@/utils/mileage/records';
import { armMileageRecorder } from '@/utils/mileage/recorder/control';
import { isRecorderOptedIn, recorderStatus } from '@/utils/mileage/recorder/gate';
import { canRecordDrives, recorderDay } from '@/utils/mileage/recorderDay';
import { readMileageStatus } from '@/utils/mileage/status';
import { useRecorderSwitch } from './useRecorderSwitch';

/** Whether this phone records the owner's drives, and the way to switch on what is missing. Null for others. */
export function useRecorderStatus(ctx: MileageContext | null) {
  const isOwners = !!ctx && canRecordDrives(ctx);
  return useRecorderSwitch(isOwners, async () => {
    if (!ctx) return null;
    const status = await readMileageStatus();
    // The next return to the app arms it again.
    armForToday(ctx).catch(() => {});
    return status;
  });
}

async function armForToday(ctx: MileageContext): Promise<void> {
  if ((await isRecorderOptedIn()) && (await recorderStatus()) === 'ok') {
    await armMileageRecorder(recorderDay(ctx));
  }
}
