/*
 * Works out what a crew action would do to a list of jobs, without writing anything. `ruleOf`
 * picks one rule for the action and person, and `planAssign` runs it over each job and sorts the
 * verdicts into changes, skips with a reason, or a count of jobs already as wanted. The rules
 * share `give` for the main worker and `withHelper` for the helper, so the on-site check guards
 * the first and the payment lock the second.
 */
import { t } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import { changesMainWorker, crewOfJob, isOnSite, isHelperLocked } from './jobCrew';
import type { AssignAction, AssignChange, AssignPlan, JobCrew, Worker } from './types';

/**
 * The job needs nothing, is refused for a reason to show, or gets this whole new crew.
 */
type Verdict = 'already' | { reason: string } | { to: JobCrew };
type NameOf = (userId: string) => string;

/**
 * Jobs keep their input order in `changes` and `skipped`. Without a usable person the plan comes
 * back empty, with every counter at 0.
 */
export function planAssign(
  action: AssignAction,
  jobs: readonly Job[],
  person: Worker | null,
  nameOf: NameOf,
  onSite?: ReadonlySet<string>,
): AssignPlan {
  const plan: AssignPlan = {
    changes: [],
    skipped: [],
    already: 0,
    helperDropped: 0,
    helperPromoted: 0,
    helperKept: 0,
    repeatKeep: 0,
  };
  const decide = ruleOf(action, person, nameOf, onSite);
  if (!decide) return plan;
  for (const job of jobs) {
    const verdict = decide(job);
    if (verdict === 'already') plan.already += 1;
    else if ('reason' in verdict) plan.skipped.push({ id: job.id, name: job.clientName, ...verdict });
    else addChange(plan, { job, from: crewOfJob(job), to: verdict.to });
  }
  return plan;
}

/** Null while no person is chosen for an action that needs one. */
function ruleOf(action: AssignAction, person: Worker | null, nameOf: NameOf, onSite?: ReadonlySet<string>) {
  if (action === 'removeHelper') return removeHelper;
  // A person whose id is null is valid here and means unassigning, while a null person means that
  // nobody is chosen yet.
  if (action === 'give') return person && ((job: Job) => give(job, person.id, onSite));
  if (!person?.id) return null;
  if (action === 'addHelper') return (job: Job) => addHelper(job, person, nameOf);
  return (job: Job): Verdict => {
    // Taking off the main worker unassigns the job, so the helper goes too and the on-site check
    // applies.
    if (job.assigned_to === person.id) return give(job, null, onSite);
    return job.helper_id === person.id ? removeHelper(job) : 'already';
  };
}

function give(job: Job, workerId: string | null, onSite?: ReadonlySet<string>): Verdict {
  const { assigned_to, helper_id } = crewOfJob(job);
  // This comes before the on-site check, so a job that the worker already leads isn't reported as
  // refused.
  if (assigned_to === workerId) return 'already';
  if (isOnSite(job, onSite)) return { reason: t('assignJobs.reasonOnSite') };
  // From Al+Bo, giving to Cy yields Cy+Bo, giving to Bo yields Bo alone, and giving to null clears
  // both. So nobody fills both places, and no helper is left without a main worker.
  return { to: { assigned_to: workerId, helper_id: workerId && helper_id !== workerId ? helper_id : null } };
}

/**
 * The order decides which reason is shown when several apply, and the payment lock comes last, in
 * `withHelper`.
 */
function addHelper(job: Job, { id, name }: Worker, nameOf: NameOf): Verdict {
  if (job.helper_id === id) return 'already';
  if (job.assigned_to === id) return { reason: t('assignJobs.reasonIsMain', { name }) };
  if (!job.assigned_to) return { reason: t('assignJobs.reasonNoMain') };
  if (job.helper_id) return { reason: t('assignJobs.reasonHasHelper', { name: nameOf(job.helper_id) }) };
  return withHelper(job, id);
}

const removeHelper = (job: Job): Verdict => (job.helper_id ? withHelper(job, null) : 'already');

/**
 * The main worker is carried over unchanged.
 */
const withHelper = (job: Job, helper_id: string | null): Verdict =>
  isHelperLocked(job) ? { reason: t('assignJobs.reasonPaid') } : { to: { ...crewOfJob(job), helper_id } };

function addChange(plan: AssignPlan, change: AssignChange): void {
  const { job, from, to } = change;
  plan.changes.push(change);
  // Counts what became of an existing helper when the main worker changes. Al+Bo to Cy+Bo is kept,
  // to Bo alone is promoted, and to nobody is dropped.
  if (changesMainWorker(change) && from.helper_id) {
    if (to.helper_id) plan.helperKept += 1;
    else if (to.assigned_to) plan.helperPromoted += 1;
    else plan.helperDropped += 1;
  }
  if (job.frequency) plan.repeatKeep += 1;
}
