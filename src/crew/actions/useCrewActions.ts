import { useMemo, useState } from 'react';
import { getDefaultMapApp, openMap } from '@/app/ui/mapLauncher';
import type { JobRow } from '@/jobs/job';
import { realAddress } from '@/core/placeholders';
import type { JobCardCallbacks } from '@/run/cards/jobCard/types';
import {
  applyTimerStep,
  autoCloseOnNavigate,
  overrideJobTime,
  publishTimerSteps,
  startJob,
  stopJob,
} from '@/run/home/actions/jobTimer';
import { changeNote } from '@/run/home/actions/taps';
import { toastFailure } from '@/run/home/cards/toastFailure';
import type { TimerStep } from '@/jobs/times/steps';
import type { CrewJobRow } from '../run/crewJob';
import type { CrewActionInputs } from '../run/crewStore';
import { crewRunOf } from './crewRun';
import { createMarkDone, restoreJob, skipJob } from './jobActions';
import { saveRunOrder, skipRemaining } from './runActions';
import { adviseAtStart } from './starting';

/** The open sheet. Its job stays set while the sheet closes. */
export type CrewActionSheet =
  | { name: 'reorder' | 'reason' }
  | { name: 'map' | 'times'; job: CrewJobRow }
  | { name: 'edit'; row: JobRow };

export type CrewActions = ReturnType<typeof useCrewActions>;

/** `day` must be the same object at each render. */
export function useCrewActions(day: CrewActionInputs) {
  const [sheet, setSheet] = useState<CrewActionSheet>();
  const [isSheetOpen, setIsSheetOpen] = useState(false);
  const [isTypingReason, setIsTypingReason] = useState(false);
  const [isTipShown, setIsTipShown] = useState(false);
  const taps = useMemo(() => {
    const openSheet = (next: CrewActionSheet): void => {
      setSheet(next);
      setIsSheetOpen(true);
    };
    return createTaps(day, openSheet, () => setIsTipShown(true));
  }, [day]);

  return {
    ...taps,
    day,
    sheet,
    isSheetOpen,
    closeSheet: () => setIsSheetOpen(false),
    isTypingReason,
    setIsTypingReason,
    isTipShown,
    hideTip: () => setIsTipShown(false),
  };
}

/** These functions stay the same at each render. */
function createTaps(day: CrewActionInputs, openSheet: (sheet: CrewActionSheet) => void, showTip: () => void) {
  const { store } = day;
  const run = crewRunOf(day);
  const markDone = createMarkDone(run, day);
  const tap =
    <Args extends unknown[]>(action: (...args: Args) => Promise<unknown>) =>
    (...args: Args): void =>
      void action(...args).catch(toastFailure);

  const start = (id: string): Promise<void> => {
    adviseAtStart(day, showTip).catch(() => {});
    return startJob(run, id);
  };

  async function showWay(id: string): Promise<void> {
    const job = store.findJob(id);
    const address = realAddress(job?.address);
    const type = await getDefaultMapApp();
    if (job && !type) openSheet({ name: 'map', job });
    if (address && type) await openMap({ address, type });
  }

  const callbacks = new Map<string, JobCardCallbacks>();
  const makeCallbacks = (id: string): JobCardCallbacks => ({
    onStart: tap(() => start(id)),
    onStop: tap(() => stopJob(run, id)),
    onCompleteDone: tap(() => markDone(id)),
    onUncomplete: tap(() => restoreJob(run, id)),
    onSkip: tap((reason: string) => skipJob(run, id, reason)),
    onNotesChange: tap((notes: string, before: string) => changeNote(run, id, notes, before)),
    onTimeOverride() {
      const job = store.findJob(id);
      if (job) openSheet({ name: 'times', job });
    },
    onEdit() {
      const row = store.findRow(id);
      if (row) openSheet({ name: 'edit', row });
    },
    // Driving to another job completes the running one. The map opens without waiting for that.
    onMap: tap(() => Promise.all([autoCloseOnNavigate(run, id), showWay(id)])),
  });

  return {
    openSheet,
    /** Returns the same object for the same job, so that its card isn't rendered again. */
    callbacksOf(job: CrewJobRow): JobCardCallbacks {
      const made = callbacks.get(job.id) ?? makeCallbacks(job.id);
      callbacks.set(job.id, made);
      return made;
    },
    skipRemaining: tap((reason: string) => skipRemaining(run, reason)),
    saveRunOrder: tap((jobs: readonly CrewJobRow[]) => saveRunOrder(run, jobs)),
    /** Fails if the change is refused, or can be neither sent nor stored. */
    saveTimes: (id: string, started_at: string | null, completed_at: string | null): Promise<void> => {
      const edit = { started_at, completed_at, edit_reason: 'Time adjusted by user' };
      return overrideJobTime(run, id, edit, 'crew');
    },
    /** Writes an automatic start or stop. Throws if the job isn't listed, so that the step is planned again. */
    writeTimerStep: (step: TimerStep): Promise<void> => applyTimerStep(run, step),
    /** Only shows the steps: `writeTimerStep` writes them. */
    applyStepsLocally: (steps: TimerStep[]): void => publishTimerSteps(run, steps),
  };
}
