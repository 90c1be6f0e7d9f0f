import { useEffect, useMemo, useState } from 'react';
import { compareTexts } from '@/core/compareTexts';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { getDataCacheEpoch, SKIPPED_KEY_START } from '@/core/offline/caches';
import { readCopy } from '@/core/offline/readCopy';
import { formatJobFromDB, type Job, SHOWN_JOB_WITH_CLIENT } from '@/jobs/job';
import { storage } from '@/platform/storage';
import type { HomeJob } from './types';

const WINDOW_DAYS = 30;
const MOST_READ = 200;

/** The window's first day. There is no last day, as visits are also skipped in advance. */
const skippedCutoff = (today: string): string => getBusinessDateOffset(today, 1 - WINDOW_DAYS);

type Listed = Pick<HomeJob, 'id' | 'status' | 'scheduled_date'> & { sort_order?: number | null };

/**
 * Returns the skipped visits, latest day first. If a visit is in both lists, the version in `shown` is used. So a
 * restored visit disappears at once.
 */
function mergeSkippedWindow<Visit extends Listed>(
  shown: readonly Visit[],
  read: readonly Visit[],
  start: string,
): Visit[] {
  const shownIds = new Set(shown.map(({ id }) => id));
  const dayOf = (visit: Visit) => visit.scheduled_date ?? '';
  return [...shown, ...read.filter(({ id }) => !shownIds.has(id))]
    .filter((visit) => visit.status === 'skipped' && dayOf(visit) >= start)
    .sort((a, b) => compareTexts(dayOf(b), dayOf(a)) || (a.sort_order ?? 999) - (b.sort_order ?? 999));
}

export const selectedSkippedJobs = <Visit extends { id: string }>(
  list: readonly Visit[],
  ids: ReadonlySet<string>,
): Visit[] => list.filter(({ id }) => ids.has(id));

const selectSkipped = <Columns extends string>(businessId: string, columns: Columns) =>
  getClient()
    .from('jobs')
    .select(columns)
    .eq('user_id', businessId)
    .eq('status', 'skipped')
    .not('archived', 'is', true);

/** Null when the visit was restored or deleted meanwhile. */
export const readStillSkippedVisit = (businessId: string, jobId: string) =>
  dataOf(selectSkipped(businessId, 'id, seasonal_plan_id').eq('id', jobId).maybeSingle(), 8000);

async function fetchWindow(businessId: string): Promise<Job[]> {
  const epoch = getDataCacheEpoch();
  const rows = await dataOf(
    selectSkipped(businessId, SHOWN_JOB_WITH_CLIENT)
      .gte('scheduled_date', skippedCutoff(getBusinessToday()))
      .order('scheduled_date', { ascending: false })
      .order('sort_order')
      .limit(MOST_READ),
    12_000,
  );
  const jobs = rows.map(formatJobFromDB);
  // Another member may have signed in meanwhile.
  if (epoch === getDataCacheEpoch()) {
    storage.set(SKIPPED_KEY_START + businessId, JSON.stringify(jobs)).catch(() => {});
  }
  return jobs;
}

async function readKeptWindow(businessId: string): Promise<Job[] | null> {
  const copy = await readCopy(SKIPPED_KEY_START + businessId);
  return Array.isArray(copy) ? copy : null;
}

// Adds the fields that aren't loaded here, with empty values: the visit's card then shows nothing for them.
export const withEmptyCardFacts = (job: Job): HomeJob => ({
  ...job,
  has_authority: false,
  has_prepaid: false,
  assigned_to_name: null,
  assigned_to_color: null,
  helper_name: null,
  helper_color: null,
});

/**
 * The business's skipped visits of the last 30 days and of the days ahead, whichever day is shown. Reads them again
 * only when `refreshKey` changes. The jobs on screen replace their older versions.
 */
export function useRollingSkipped(shown: readonly HomeJob[], refreshKey = 0): HomeJob[] {
  const [read, setRead] = useState<HomeJob[]>([]);

  useEffect(() => {
    const businessId = getCachedBusinessId();
    if (!businessId) return;
    let isCurrent = true;
    fetchWindow(businessId).then(
      (jobs) => isCurrent && setRead(jobs.map(withEmptyCardFacts)),
      async () => {
        const copy = await readKeptWindow(businessId);
        if (copy && isCurrent) setRead((held) => (held.length ? held : copy.map(withEmptyCardFacts)));
      },
    );
    return () => void (isCurrent = false);
  }, [refreshKey]);

  return useMemo(() => mergeSkippedWindow(shown, read, skippedCutoff(getBusinessToday())), [shown, read]);
}
