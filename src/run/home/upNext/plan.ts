/*
 * Works out whether a notice about the next job is posted, taken down or left as it is.
 * `planUpNext` narrows the jobs to today's and the viewer's, looks for a completed one among them,
 * takes the first still to do in run order and compares its text with the shown notice. The clock,
 * the shown notice and the words come in with the input, and nothing is kept between calls.
 */
import type { ShownStatus } from '@/core/states';
import { realAddress, realClientName } from '@/core/placeholders';
import { isToDo } from '@/jobs/status';
import { compareRunOrder } from '@/scheduling/runOrder';

const UP_NEXT_REPEAT_WINDOW_MS = 15 * 60_000;

export interface UpNextCandidate {
  id: string;
  status: ShownStatus | null;
  scheduled_date: string | null;
  sort_order: number | null;
  created_at: string | null;
  archived: boolean | null;
  address: string | null;
  clientName: string | null;
  service_type: string | null;
  assigned_to: string | null;
  helper_id: string | null;
}

/** A job as any run screen holds it. */
export type UpNextJob = Partial<UpNextCandidate> & { id: string };

interface UpNextText {
  title: string;
  body: string;
}

/** The notice that is shown. If it is from an earlier start of the app, its job and text are unknown. */
export interface ShownUpNext {
  jobId: string | null;
  body: string | null;
  atMs: number;
}

export type UpNextPlan =
  | { kind: 'none' }
  | { kind: 'dismiss' }
  | { kind: 'post'; job: UpNextCandidate; text: UpNextText };

interface ViewersDay {
  jobs: readonly UpNextCandidate[];
  completedJobIds: readonly string[];
  today: string | null;
  viewerId: string;
  /** Every job counts as the viewer's, whoever it is assigned to. */
  isOnePersonRun: boolean;
}

export interface UpNextInput extends ViewersDay {
  posted: ShownUpNext | null;
  copy: { title: string; serviceFallback: string };
  nowMs: number;
}

/**
 * Missing fields become null, so the rules below have one empty value to test. A service type of
 * spaces alone does too, which keeps a stray separator out of the text.
 */
export const toUpNextCandidate = (job: UpNextJob): UpNextCandidate => ({
  id: job.id,
  status: job.status ?? null,
  scheduled_date: job.scheduled_date ?? null,
  sort_order: job.sort_order ?? null,
  created_at: job.created_at ?? null,
  archived: job.archived ?? null,
  address: realAddress(job.address),
  clientName: realClientName(job.clientName),
  service_type: job.service_type?.trim() || null,
  assigned_to: job.assigned_to ?? null,
  helper_id: job.helper_id ?? null,
});

/**
 * One job assigned to someone else, on whatever day, is enough for false. An empty list without a
 * field crew gives true.
 */
export const worksAlone = (
  jobs: readonly UpNextCandidate[],
  viewerId: string,
  hasFieldCrew: boolean,
): boolean => !hasFieldCrew && jobs.every(({ assigned_to }) => !assigned_to || assigned_to === viewerId);

/**
 * A null `today` must match nothing: without the first test it would equal the null date of an
 * unscheduled job.
 */
const todaysJobs = ({ jobs, today }: ViewersDay) =>
  jobs.filter((job) => today && job.scheduled_date === today && !job.archived);

const viewersJobs = (day: ViewersDay) =>
  todaysJobs(day).filter((job) => day.isOnePersonRun || job.assigned_to === day.viewerId);

/**
 * An id counts only if its job is in the list, today and the viewer's; its status is not looked
 * at.
 */
const completedTodayByViewer = (day: ViewersDay): boolean =>
  viewersJobs(day).some(({ id }) => day.completedJobIds.includes(id));

/** Leaves out `completedJobIds`: the list may still show them as pending. */
const pickNextPending = (day: ViewersDay): UpNextCandidate | null =>
  viewersJobs(day)
    .filter(isToDo)
    .filter(({ id }) => !day.completedJobIds.includes(id))
    .sort(compareRunOrder)[0] ?? null;

export const pickUpNextJob = (day: ViewersDay): UpNextCandidate | null =>
  completedTodayByViewer(day) ? pickNextPending(day) : null;

const buildUpNextText = (job: UpNextCandidate, copy: UpNextInput['copy']): UpNextText => ({
  title: copy.title,
  body: [job.address ?? job.clientName, job.service_type].filter(Boolean).join(' · ') || copy.serviceFallback,
});

interface Planned {
  jobId: string;
  body: string;
}

const saysTheSame = (posted: ShownUpNext, { jobId, body }: Planned) =>
  posted.jobId === jobId && posted.body === body;

/**
 * Posted at 10:00, the same job and text are a repeat at 10:14 but not at 10:15. If the clock was
 * set back to before `atMs`, nothing is a repeat.
 */
const isRepeatAnnouncement = (
  posted: ShownUpNext | null,
  planned: Planned,
  nowMs: number,
  windowMs = UP_NEXT_REPEAT_WINDOW_MS,
): boolean =>
  !!posted && saysTheSame(posted, planned) && nowMs >= posted.atMs && nowMs - posted.atMs < windowMs;

/** Only a job that the viewer has completed brings a notice. Other changes only update or remove a shown notice. */
export function planUpNext(input: UpNextInput): UpNextPlan {
  const { posted, copy, nowMs } = input;
  const isAnnounced = completedTodayByViewer(input);
  // Without a completion, an empty day leaves the shown notice alone. Everyone's jobs are counted
  // here, so a day whose jobs have all gone to others still reaches `dismiss`.
  if (!isAnnounced && !(posted && todaysJobs(input).length)) return { kind: 'none' };

  const job = pickNextPending(input);
  if (!job) return { kind: 'dismiss' };
  const text = buildUpNextText(job, copy);
  const planned = { jobId: job.id, body: text.body };
  // After a completion the same text may come back once the window is over; after another change
  // it is not posted again, however old it is.
  const isKnown = isAnnounced
    ? isRepeatAnnouncement(posted, planned, nowMs)
    : posted && saysTheSame(posted, planned);
  return isKnown ? { kind: 'none' } : { kind: 'post', job, text };
}
