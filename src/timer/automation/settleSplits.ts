import { getIsoDateInTz, resolveBusinessTz } from '@/core/businessDay';
import { getCachedBusinessId, getCachedRole, getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { notifyJobTimes } from '../jobTimeChanges';
import { instantOf, MINUTE_MS } from '@/jobs/times/timerRules';
import { applySplit, fetchJobsOfDays, fetchUnsplitStays, fetchNewestVisits } from './automationData';
import { neighbourGroup } from './neighbours';
import { planNeighbourSplit } from './neighbourSplit';

const LOOK_BACK_MS = 72 * 60 * MINUTE_MS;
const LEAST_PAUSE_MS = 5 * MINUTE_MS;

let lastRunAt = -Infinity;
let running: Promise<number> | null = null;

/**
 * Shares out the owner's stays among the neighbouring jobs that were done during them. Returns how many stays were
 * shared, and never throws.
 */
export function settleNeighbourSplits({ now = Date.now(), force = false } = {}): Promise<number> {
  if (running) return running;
  // With `abs`, a phone's clock that was set back doesn't block this.
  if (!force && Math.abs(now - lastRunAt) < LEAST_PAUSE_MS) return Promise.resolve(0);
  lastRunAt = now;
  running = settle(now)
    .catch((failure) => {
      logFailure(failure);
      return 0;
    })
    .finally(() => (running = null));
  return running;
}

const logFailure = (failure: unknown): void =>
  logger.logEvent('autotimer_split_fail', { error: messageOf(failure).slice(0, 80) || 'unknown' });

async function settle(now: number): Promise<number> {
  const owner = getCachedUserId();
  if (!owner || owner !== getCachedBusinessId() || getCachedRole() !== 'admin') return 0;
  const zone = resolveBusinessTz();
  const stays = await fetchUnsplitStays(owner, now - LOOK_BACK_MS);
  if (!stays.length) return 0;

  // The time of a stay is only split among jobs of the same day.
  const days = [...new Set(stays.map(({ arrived_at }) => getIsoDateInTz(zone, arrived_at)))];
  const jobs = await fetchJobsOfDays(owner, days);
  const groups = stays
    .map(({ id, job_id }) => ({ id, group: neighbourGroup(jobs, job_id, owner, owner) }))
    .filter(({ group }) => group.length > 1);
  if (!groups.length) return 0;

  const jobIds = new Set(groups.flatMap(({ group }) => group.map((job) => job.id)));
  let visits = await fetchNewestVisits([...jobIds]);
  let count = 0;
  for (const { id } of groups) {
    const stay = visits.find((visit) => visit.id === id);
    if (!stay) continue;
    const { shares } = planNeighbourSplit(stay, jobs, visits, {
      workerId: owner,
      businessId: owner,
      zone,
      now,
    });
    if (!shares) continue;
    try {
      await applySplit(id, shares);
    } catch (failure) {
      logFailure(failure);
      continue;
    }
    visits = visits.filter((visit) => visit !== stay);
    count += 1;
    const minutes = Math.round((instantOf(stay.departed_at) - instantOf(stay.arrived_at)) / MINUTE_MS);
    const shared = new Set(shares.map(({ job_id }) => job_id));
    logger.logEvent('autotimer_neighbour_split', { jobs: shared.size, minutes });
  }
  if (count) notifyJobTimes();
  return count;
}
