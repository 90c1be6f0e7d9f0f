import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { resolveBusinessTz } from '@/core/businessDay';
import { logger } from '@/core/logging/logger';
import { isAutoTimerEnabled } from './autoTimer';
import { jobsWithNeighbours, type PlacedJob } from './automation/neighbours';
import { runTimerAutomation } from './automation/runAutomation';
import type { AcceptedBreak } from './breaks';
import { onJobDeparture } from './jobEndingNotice';
import type { TimerStep } from '@/jobs/times/steps';
import { type FollowedVisits, followRecordedVisits } from './store/followRecordedVisits';
import { currentScope, isCurrent, requireCurrent, type Scope } from './store/lists';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';

export interface JobTimes {
  /** The newest arrival first. */
  visits: readonly JobTimeVisit[];
  byJob: ReadonlyMap<string, readonly JobTimeVisit[]>;
  /** The breaks that were accepted for each job's own timer. */
  byJobTimer: ReadonlyMap<string, readonly AcceptedBreak[]>;
  loading: boolean;
  error: boolean;
  refresh: () => Promise<void>;
  /** When the visits and breaks were last read, in milliseconds. */
  now: number;
}

/** Keeps the jobs' visits fresh while `enabled` is true. Afterwards it returns the last ones. */
export function useJobTimeVisits(jobIds: readonly string[], enabled = true): JobTimes {
  const idList = [...new Set(jobIds)].sort().join();
  const isOn = enabled && !!idList;
  const actor = currentScope()?.key;
  const [followed, setFollowed] = useState((): FollowedVisits & { actor?: string } => ({
    actor,
    visits: [],
    breaks: [],
    now: Date.now(),
    loading: isOn,
    error: false,
  }));
  const following = useRef<ReturnType<typeof followRecordedVisits>>(null);

  useEffect(() => {
    if (!isOn) return undefined;
    const current = followRecordedVisits(idList.split(','), (news) =>
      setFollowed((before) => ({ ...before, ...news, ...(news.visits && { actor }) })),
    );
    following.current = current;
    return () => {
      current.stop();
      following.current = null;
    };
  }, [isOn, idList, actor]);
  const refresh = useCallback(async () => following.current?.refresh(), []);

  const { visits, breaks, loading, error, now } = followed;
  const isOwn = followed.actor === actor;
  const shown = useMemo(() => {
    const ids = new Set(isOwn ? idList.split(',') : []);
    const isShown = ({ job_id }: { job_id: string }) => ids.has(job_id);
    const ownVisits = visits.filter(isShown);
    const timerBreaks = breaks.filter(
      (accepted) => accepted.target_kind === 'job_timer' && isShown(accepted),
    );
    return { visits: ownVisits, byJob: groupByJob(ownVisits), byJobTimer: groupByJob(timerBreaks) };
  }, [visits, breaks, isOwn, idList]);
  return { ...shown, loading: isOn && loading, error: isOn && error, now, refresh };
}

function groupByJob<Item extends { job_id: string }>(items: readonly Item[]): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) groups.set(item.job_id, [...(groups.get(item.job_id) ?? []), item]);
  return groups;
}

/**
 * Starts and stops the jobs' timers by their visits while the automatic timer is on. `publishTimerSteps` shows the
 * steps first. `applyTimerStep` throws if it can neither write nor queue a step.
 */
export function useOneTimer(
  jobs: readonly PlacedJob[],
  visitsByJob: JobTimes['byJob'],
  enabled: boolean,
  applyTimerStep: (step: TimerStep) => Promise<unknown>,
  tzid?: string | null,
  publishTimerSteps?: (steps: TimerStep[]) => void,
): void {
  const apply = useStableCallback(applyTimerStep);
  const publish = useStableCallback((steps: TimerStep[]) => publishTimerSteps?.(steps));

  useEffect(() => {
    const scope = currentScope();
    if (!enabled || !visitsByJob.size || !jobs.length || !scope) return undefined;
    let isCancelled = false;

    async function run(member: Scope): Promise<void> {
      if (!(await isAutoTimerEnabled()) || isCancelled) return;
      const { user, business } = member;
      const steps = await runTimerAutomation(
        jobs,
        visitsByJob,
        { business, user, neighbours: jobsWithNeighbours(jobs, user, business) },
        resolveBusinessTz(tzid),
        async (step) => {
          requireCurrent(member);
          await apply(step);
        },
        Date.now(),
        (planned) => {
          if (isCurrent(member)) publish(planned);
        },
      );
      for (const { jobId, kind, inferred, patch } of steps) {
        logger.logEvent('autotimer_timer_step', { kind, inferred });
        if (patch.completed_at) void onJobDeparture(jobId).catch(() => {});
      }
    }
    run(scope).catch(() => {}); // the next visits plan it again
    return () => {
      isCancelled = true;
    };
  }, [enabled, jobs, visitsByJob, tzid, apply, publish]);
}
