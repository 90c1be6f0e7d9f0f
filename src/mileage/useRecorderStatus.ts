import type { MileageContext } from '@/utils/mileage/records';
import { armForToday, isEligibleForRecorder } from '@/utils/mileage/recorderDay';
import { readMileageStatus } from '@/utils/mileage/status';
import { useRecorderSwitch } from './useRecorderSwitch';

/** Whether this phone records the owner's drives, and how to switch that on. `status` is null for other members. */
export const useRecorderStatus = (ctx: MileageContext) =>
  useRecorderSwitch(isEligibleForRecorder(ctx), async () => {
    const status = await readMileageStatus();
    // If this fails, the recorder is armed when the user next returns to the app.
    armForToday(async () => ctx).catch(() => {});
    return status;
  });
