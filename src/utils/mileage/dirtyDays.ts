import { z } from 'zod';
import { mileageTz } from '../../../supabase/functions/_shared/zone';
import { MILEAGE_ENABLED } from '@/app/menu/switches';
import { getBusinessDateOffset, getIsoDateInTz, isIsoDay } from '@/core/businessDay';
import { getCachedCountry, getCachedTzid } from '@/core/identity';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import type { Scope } from '@/timer/store/lists';
import { KEEP_DAYS, RECORDER_OPT_IN_KEY } from './recorderKeys';
import { findScope } from './scope';

// A day is dirty if drives, stops or job times were recorded since its automatic trips were last rebuilt in the
// background. The phone stores the dirty days of each member separately.

const MILEAGE_BACKGROUND_KEY = 'MILEAGE_BACKGROUND_V1';

const DirtyDays = z.object({
  /** Rises whenever a day is marked dirty. */
  revision: z.number(),
  /** The revision at which each dirty day was last marked */
  days: z.record(z.string(), z.number()),
  /** Each day's recorded drives as JSON, from its last rebuild in the background */
  recordings: z.record(z.string(), z.string()),
  /** When each dirty day was last tried */
  attempted: z.record(z.string(), z.number()),
  /** No rebuild starts in the background before that moment. */
  nextAttempt: z.number(),
});
export type DirtyDays = z.infer<typeof DirtyDays>;

const nothingDirty = (): DirtyDays => ({
  revision: 0,
  days: {},
  recordings: {},
  attempted: {},
  nextAttempt: 0,
});

export const todayForMileage = (): string =>
  getIsoDateInTz(mileageTz(getCachedTzid(), getCachedCountry()) ?? 'UTC', new Date());

const firstKeptDay = (): string => getBusinessDateOffset(todayForMileage(), 1 - KEEP_DAYS);

export function markDirty(record: DirtyDays, day: string): void {
  if (!isIsoDay(day) || day < firstKeptDay()) return;
  record.revision += 1;
  record.days[day] = record.revision;
}

/** `change` alters the record in place. Its result is returned once the record is stored. */
export const changeDirtyDays = <Answer>(
  { key }: Scope,
  change: (record: DirtyDays) => Answer,
): Promise<Answer> =>
  exclusively(MILEAGE_BACKGROUND_KEY, async () => {
    const name = `${MILEAGE_BACKGROUND_KEY}:${key}`;
    const text = await storage.get(name);
    const record = text === null ? nothingDirty() : parse(text);
    dropOldDays(record);
    const answer = change(record);
    const next = JSON.stringify(record);
    if (next !== text) await storage.set(name, next);
    return answer;
  });

function parse(text: string): DirtyDays {
  const { data } = DirtyDays.safeParse(JSON.parse(text));
  if (!data) throw new Error('mileage_outbox_invalid');
  return data;
}

function dropOldDays({ days, recordings, attempted }: DirtyDays): void {
  const first = firstKeptDay();
  for (const byDay of [days, recordings, attempted]) {
    for (const day of Object.keys(byDay)) if (day < first) delete byDay[day];
  }
}

/** Never throws. */
export async function markMileageDaysDirty(days: Iterable<string>): Promise<void> {
  if (!MILEAGE_ENABLED) return;
  try {
    const scope = await findScope();
    if (!scope) return;
    await changeDirtyDays(scope, (record) => {
      for (const day of new Set(days)) markDirty(record, day);
    });
  } catch {
    // The day's next drive or timer marks it again.
  }
}

/** Call it after an automatic change of a job's timer. Does nothing while the recorder is off, and never throws. */
export async function markMileageTodayDirty(): Promise<void> {
  if ((await storage.get(RECORDER_OPT_IN_KEY).catch(() => null)) !== '1') return;
  await findScope(); // loads the business's time zone, which decides what today is
  await markMileageDaysDirty([todayForMileage()]);
}
