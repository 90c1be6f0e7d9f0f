import { useState } from 'react';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { isOnline } from '@/jobs/writes/turns';
import { refreshAutoTimer } from '@/timer/autoTimer';
import { executeAssign, undoAssign } from './executeAssign';
import { reversed } from './jobCrew';
import { assignmentPushes, sendAssignmentPushes } from './pushes';
import type { AssignAction, AssignOutcome, AssignPlan, AssignPushContext, AssignUndoResult } from './types';

interface Run {
  error: string | null;
  outcome: AssignOutcome | null;
  /** How many notices the confirm has sent. */
  pushCount: number;
  undoError: string | null;
  undoResult: AssignUndoResult | null;
}

const NOT_RUN: Run = { error: null, outcome: null, pushCount: 0, undoError: null, undoResult: null };

interface Options {
  action: AssignAction;
  plan: AssignPlan;
  context: AssignPushContext;
  /** Called when the result is ready to show. */
  onDone: () => void;
  onSuccess: () => void;
}

/** Runs the task. Returns null, or a text for the user if it failed. */
async function attempt(step: string, task: (businessId: string) => Promise<void>): Promise<string | null> {
  try {
    if (!(await isOnline())) return t('assignJobs.needsInternet');
    const businessId = getCachedBusinessId();
    if (!businessId) return t('rain.stillWakingUp');
    await task(businessId);
    return null;
  } catch (error) {
    breadcrumb('action', 'assign_jobs_error', { step, message: humanizeDbError(error).slice(0, 100) });
    return humanizeDbError(error, t('assignJobs.failedFallback'));
  }
}

/** Carries out a plan or undoes it, never both at once. */
export function useExecuteAssign({ action, plan, context, onDone, onSuccess }: Options) {
  const [run, setRun] = useState(NOT_RUN);
  const [isBusy, whileBusy] = useBusy();
  const hold = (change: Partial<Run>) => setRun((before) => ({ ...before, ...change }));
  const changed = run.outcome?.changed ?? [];
  const canUndo = changed.length > 0 && !run.undoResult;

  function reportChange(): void {
    onSuccess();
    void refreshAutoTimer('schedule-change');
  }

  async function write(businessId: string): Promise<void> {
    const outcome = await executeAssign(plan.changes, businessId);
    const pushes = assignmentPushes(outcome.changed, context);
    sendAssignmentPushes(pushes);
    const counts = { changed: outcome.changed.length, left: outcome.left.length };
    logger.logEvent('assign_jobs', { action, ...counts, stopped: outcome.stopped });
    hold({ outcome: { ...outcome, left: [...plan.skipped, ...outcome.left] }, pushCount: pushes.length });
    onDone();
    if (counts.changed) reportChange();
  }

  async function confirm(): Promise<void> {
    if (!plan.changes.length || run.outcome) return;
    await whileBusy(async () => {
      hold({ error: null });
      hold({ error: await attempt(`confirm_${action}`, write) });
    });
  }

  /** Returns whether every job is back. */
  async function undo(): Promise<boolean> {
    let isAllBack = false;
    async function putBack(businessId: string): Promise<void> {
      const undoResult = await undoAssign(businessId, changed);
      const { restored, left } = undoResult;
      sendAssignmentPushes(assignmentPushes(restored.map(reversed), { ...context, movedToName: null }));
      hold({ undoResult });
      if (restored.length) reportChange();
      isAllBack = !left.length;
    }
    if (!canUndo) return false;
    await whileBusy(async () => {
      hold({ undoError: null });
      hold({ undoError: await attempt('undo', putBack) });
    });
    return isAllBack;
  }

  return {
    ...run,
    busy: isBusy && !run.outcome,
    undoing: isBusy && !!run.outcome,
    canUndo,
    confirm,
    undo,
    clearError: () => hold({ error: null }),
    forget: () => setRun(NOT_RUN),
  };
}
