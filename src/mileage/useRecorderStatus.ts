import type { MileageContext } from '@/utils/mileage/records';
import { armForToday, canRecordDrives } from '@/utils/mileage/recorderDay';
import { readMileageStatus } from '@/utils/mileage/status';
import { useRecorderSwitch } from './useRecorderSwitch';

/** Whether this phone records the owner's drives, and the way to switch on what is missing. Its status is null for others. */
export const useRecorderStatus = (ctx: MileageContext) =>
  useRecorderSwitch(canRecordDrives(ctx), async () => {
    const status = await readMileageStatus();
    // If that fails, the app's next return to the front arms it.
    armForToday(async () => ctx).catch(() => {});
    return status;
  });
