import { z } from 'zod';
import { storage } from '@/platform/storage';
import {
  currentRecorderOwner,
  isSameOwner,
  parseJson,
  RECORDER_ARM_KEY,
  RecorderOwner,
} from '../recorderKeys';
import { armedDayFor } from '../recorderRules';
import { isRecorderOptedIn, recorderStatus } from './gate';
import { isRecorderOwnerSignedIn } from './signIn';

const ArmRecord = z.object({
  /** The business's day for which the recorder is armed. Moves on with the phone's first report on a later day. */
  date: z.string(),
  tz: z.string(),
  /** Whether the business counts in kilometres */
  km: z.boolean().catch(false),
  owner: RecorderOwner.optional(),
});
type ArmRecord = z.infer<typeof ArmRecord>;

export const readArm = async (): Promise<ArmRecord | null> =>
  ArmRecord.safeParse(parseJson(await storage.get(RECORDER_ARM_KEY))).data ?? null;

/** Call it in the recorder's lock. */
export const storeArm = (arm: ArmRecord): Promise<void> => storage.set(RECORDER_ARM_KEY, JSON.stringify(arm));

export const isOwnArm = ({ owner }: ArmRecord): boolean => isSameOwner(owner ?? null, currentRecorderOwner());

/** Returns an instant's day, or null if the recorder isn't armed for that day. Call it in the recorder's lock. */
export async function armedFor(instant: number): Promise<string | null> {
  const arm = await readArm();
  if (!arm || !isOwnArm(arm)) return null;
  const day = armedDayFor(arm, instant);
  // If the new day can't be stored now, the next report stores it.
  if (day?.rolled) await storeArm({ ...arm, date: day.date }).catch(() => {});
  return day?.date ?? null;
}

export const mayRecord = async (): Promise<boolean> =>
  (await isRecorderOwnerSignedIn()) &&
  (await isRecorderOptedIn()) &&
  !!(await readArm()) &&
  (await recorderStatus()) === 'ok';
