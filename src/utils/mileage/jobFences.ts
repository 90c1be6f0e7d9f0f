import { fences } from '@/platform/fences';
import { storage } from '@/platform/storage';
import { isRecorderInBuild } from './recorder/gate';
import { RECORDER_ARM_KEY, RECORDER_OPT_IN_KEY } from './recorderKeys';

// The mileage recorder and the job timer share the phone's fences.

const RECORDER_FENCES = 2;

/** How many fences the job timer may set. */
export async function autoTimerRegionCap(): Promise<number> {
  const limit = fences?.limit ?? 0;
  return (await isRecorderArmed()) ? limit - RECORDER_FENCES : limit;
}

async function isRecorderArmed(): Promise<boolean> {
  if (!isRecorderInBuild()) return false;
  try {
    const [on, armed] = await Promise.all([storage.get(RECORDER_OPT_IN_KEY), storage.get(RECORDER_ARM_KEY)]);
    return on === '1' && !!armed;
  } catch {
    return true; // with one fence too many, the phone would refuse all of the timer's
  }
}
