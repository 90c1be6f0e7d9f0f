import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { compareTexts } from '@/core/compareTexts';
import { embeddedRow } from '@/core/embedded';
import { isOffice } from '@/core/identity';
import { isPlaced } from '@/scheduling/travel';
import { autoTimerRegionCap } from '@/utils/mileage/jobFences';
import { fetchJobsOfDays, fetchBusinessPlace } from '../automation/automationData';
import { isNextToHome, workedBy } from '../automation/neighbours';
import { getJobTimeVisits } from '../store/jobVisits';
import { currentScope, type Scope } from '../store/lists';

// Chooses which of the worker's jobs of today and tomorrow get a fence.

export interface FenceTarget {
  jobId: string;
  lat: number;
  lng: number;
}

export interface FenceCandidate extends FenceTarget {
  date: string;
  /** Its place in the day's run. */
  order: number;
  completed: boolean;
  /** The worker is on site. */
  inProgress: boolean;
}

export interface FenceTargetSet {
  /** In the order of the days and runs. */
  list: FenceTarget[];
  /** How many jobs get no fence, as the phone allows no more. */
  dropped: number;
  /** How many jobs have no usable position. */
  missing: number;
  /** The clients of today's open jobs among `missing`. */
  missingNames?: string[];
  limitedNames?: string[];
  /** The clients of today's open jobs that have no fence, as it might reach the business's own address. */
  nextToHomeNames?: string[];
}

const READ_MS = 12_000;

/** Null when the jobs or the business's address could not be read. */
export async function buildTargets(): Promise<FenceTargetSet | null> {
  const scope = currentScope();
  if (!scope || isOffice()) return { list: [], dropped: 0, missing: 0 };
  const today = getBusinessToday();
  const reads = Promise.all([fetchWorkersJobs(scope, today), fetchBusinessPlace(scope.business, READ_MS)]);
  const read = await reads.catch(() => null);
  if (!read) return null;

  const [all, home] = read;
  const nextToHome = all.filter((job) => isNextToHome(placeOf(job), home));
  const jobs = all.filter((job) => !nextToHome.includes(job));
  const candidates = jobs.flatMap((job) => candidateOf(job) ?? []);
  const cap = await autoTimerRegionCap();
  const kept = pickFenceTargets(
    candidates.length > cap ? await withProgress(candidates, today, scope) : candidates,
    cap,
  );

  const placed = new Set(candidates.map(({ jobId }) => jobId));
  const watched = new Set(kept.map(({ jobId }) => jobId));
  const isTodays = (job: Job) => job.scheduled_date === today;
  const todays = jobs.filter(isTodays);
  return {
    list: kept.map(({ jobId, lat, lng }) => ({ jobId, lat, lng })),
    dropped: candidates.length - kept.length,
    missing: jobs.length - candidates.length,
    missingNames: clientNames(todays.filter((job) => !placed.has(job.id) && job.status !== 'completed')),
    limitedNames: clientNames(todays.filter((job) => placed.has(job.id) && !watched.has(job.id))),
    nextToHomeNames: clientNames(nextToHome.filter((job) => isTodays(job) && job.status !== 'completed')),
  };
}

type Job = Awaited<ReturnType<typeof fetchJobsOfDays>>[number];

async function fetchWorkersJobs({ user, business }: Scope, today: string): Promise<Job[]> {
  const jobs = await fetchJobsOfDays(business, [today, getBusinessDateOffset(today, 1)], READ_MS);
  return jobs.filter(
    (job) =>
      (job.status === 'pending' || (job.status === 'completed' && job.scheduled_date === today)) &&
      workedBy(job, user, business),
  );
}

/** A job at an additional property isn't at the client's position. */
const placeOf = (job: Job) => (job.property_id ? job : embeddedRow(job.clients));

function candidateOf(job: Job): FenceCandidate | null {
  const place = placeOf(job);
  if (!job.scheduled_date || !isPlaced(place)) return null;
  return {
    jobId: job.id,
    lat: place.lat,
    lng: place.lng,
    date: job.scheduled_date,
    order: job.sort_order ?? 0,
    completed: job.status === 'completed',
    inProgress: false,
  };
}

async function withProgress(
  candidates: FenceCandidate[],
  today: string,
  { user }: Scope,
): Promise<FenceCandidate[]> {
  const todays = candidates.filter(({ date }) => date === today).map(({ jobId }) => jobId);
  const visits = await getJobTimeVisits(todays).catch(() => []);
  const open = visits.filter((visit) => visit.worker_id === user && !visit.departed_at && !visit.ignored);
  const inProgress = new Set(open.map(({ job_id }) => job_id));
  return candidates.map((candidate) => ({ ...candidate, inProgress: inProgress.has(candidate.jobId) }));
}

const clientNames = (jobs: readonly Job[]): string[] => [
  ...new Set(jobs.flatMap((job) => embeddedRow(job.clients)?.name.trim() || [])),
];

/**
 * Keeps at most `cap` jobs: leaves out finished jobs first, then the last jobs of the run. Jobs where the worker is
 * right now are kept longest.
 */
export function pickFenceTargets(candidates: readonly FenceCandidate[], cap: number): FenceCandidate[] {
  const kept = [...candidates].sort((a, b) => compareTexts(a.date, b.date) || a.order - b.order);
  while (kept.length > cap) {
    const done = kept.findIndex(({ completed, inProgress }) => completed && !inProgress);
    const last = kept.findLastIndex(({ inProgress }) => !inProgress);
    kept.splice(done >= 0 ? done : last, 1); // -1 if the worker is at every job: takes the last
  }
  return kept;
}
