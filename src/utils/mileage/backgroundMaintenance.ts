import { MILEAGE_ENABLED } from '@/app/menu/switches';
import { initRegionalClient } from '@/core/backend/client';
import { withTimeout } from '@/core/net';
import { isCurrent } from '@/timer/store/lists';
import { runBackgroundTimerMaintenance } from '@/timer/sync/backgroundPass';
import { loadMileageContext } from './context';
import type { RecordedLeg } from './dayPlan';
import { changeDirtyDays, type DirtyDays, markDirty, todayForMileage } from './dirtyDays';
import { drainMileageFences } from './fenceInbox';
import { rebuildMileageDays } from './rebuild';
import { readRecordedLegs } from './recorder/control';
import { isEligibleForRecorder } from './recorderDay';
import { currentRecorderOwner } from './recorderKeys';
import { findScope } from './scope';

// The system wakes the app briefly to report the phone's position. The app then updates the mileage log as far as time
// allows. All deadlines are in milliseconds.

const EVERY_MS = 60_000;
const DRAIN_MS = 1500;
const TIMER_MS = 6000;
const LEAST_PASS_MS = 1000;

let isMaintaining = false;
let maintainedAt = 0;

/** Ends at the deadline, and never throws. */
export async function runMileageMaintenance(deadline: number): Promise<void> {
  const start = Date.now();
  // With `abs`, a phone's clock that was set back doesn't block this.
  if (isMaintaining || Math.abs(start - maintainedAt) < EVERY_MS) return;
  isMaintaining = true;
  maintainedAt = start;
  try {
    await drainMileageFences(Math.min(deadline, start + DRAIN_MS));
    await runBackgroundTimerMaintenance(Math.min(deadline, Date.now() + TIMER_MS));
    if (deadline - Date.now() > LEAST_PASS_MS) await runMileageBackground({ deadline });
  } finally {
    isMaintaining = false;
  }
}

const PASS_MS = 8000;
/** A rebuild needs at least this much time before the deadline. */
const LEAST_REBUILD_MS = 4000;
const RETRY_MS = 5 * 60_000;

let isRunning = false;

/** Rebuilds the trips of one day that needs it, and returns whether it did. Ends at the deadline, and never throws. */
export async function runMileageBackground({ deadline = Infinity } = {}): Promise<boolean> {
  const end = Math.min(deadline, Date.now() + PASS_MS);
  if (!MILEAGE_ENABLED || isRunning || Date.now() >= end) return false;
  isRunning = true;
  const work = rebuildDirtyDay(end).finally(() => (isRunning = false));
  // After the deadline, a request that is under way goes on. No other pass starts until it has ended.
  return withTimeout(work, end - Date.now()).catch(() => false);
}

async function rebuildDirtyDay(deadline: number): Promise<boolean> {
  const scope = await findScope();
  if (!scope) return false;
  const assertCurrent = (): void => {
    // `currentRecorderOwner` is null unless the member owns a business that can have a log.
    const isOwner = isCurrent(scope) && !!currentRecorderOwner();
    if (!isOwner || Date.now() >= deadline) throw new Error('mileage_background_interrupted');
  };
  const current = async <Answer>(work: Promise<Answer>): Promise<Answer> => {
    const answer = await work;
    assertCurrent();
    return answer;
  };

  assertCurrent();
  const legs = await current(readRecordedLegs());
  const recordings = textsByDay(legs);
  const attempt = await current(changeDirtyDays(scope, (record) => chooseDay(record, recordings, deadline)));
  if (!attempt) return false;

  await current(initRegionalClient());
  const ctx = await current(loadMileageContext());
  const isOwn = ctx.userId === scope.user && ctx.businessId === scope.business;
  if (!isOwn || !isEligibleForRecorder(ctx) || !ctx.settings) return false;
  const { day, revision } = attempt;
  const options = { background: true, assertCurrent };
  const { days, failed } = await current(rebuildMileageDays(ctx, [day], legs, options));
  if (failed || days !== 1) return false;

  await changeDirtyDays(scope, (record) => {
    if (record.days[day] !== revision) return; // marked again meanwhile
    delete record.days[day];
    delete record.attempted[day];
    record.recordings[day] = recordings[day] ?? NO_LEGS;
  });
  return true;
}

const NO_LEGS = '[]';

function textsByDay(legs: readonly RecordedLeg[]): Record<string, string> {
  const byDay: Record<string, RecordedLeg[]> = {};
  for (const leg of legs) (byDay[leg.date] ??= []).push(leg);
  return Object.fromEntries(Object.entries(byDay).map(([day, own]) => [day, JSON.stringify(own)]));
}

interface Attempt {
  day: string;
  /** The day's revision in `DirtyDays` when the attempt began */
  revision: number;
}

/** Chooses the dirty day that was tried longest ago, and notes the attempt. */
function chooseDay(
  record: DirtyDays,
  recordings: Record<string, string>,
  deadline: number,
): Attempt | undefined {
  for (const [day, text] of Object.entries(recordings)) {
    if (!record.days[day] && record.recordings[day] !== text) markDirty(record, day);
  }
  const now = Date.now();
  const msToNext = record.nextAttempt - now;
  if ((msToNext > 0 && msToNext <= RETRY_MS) || deadline - now < LEAST_REBUILD_MS) return;
  const triedAt = (day: string) => record.attempted[day] ?? 0;
  const today = todayForMileage();
  const [day] = Object.keys(record.days)
    .filter((each) => each <= today)
    .sort((a, b) => triedAt(a) - triedAt(b) || a.localeCompare(b));
  if (!day) return;
  record.attempted[day] = now;
  record.nextAttempt = now + RETRY_MS;
  return { day, revision: record.days[day]! };
}
