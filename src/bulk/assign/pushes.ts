/*
 * Turns crew changes into at most one push notice per person, then sends them. Each change is
 * split into those who gain the job and those who lose it. `assignmentPushes` totals these per
 * person and picks the wording, and `sendAssignmentPushes` adds fallback texts and hands each
 * notice over.
 */
import { t } from '@/i18n/messages';
import { notifyCrewI18n } from '@/core/notices';
import { membersOf } from './jobCrew';
import type { AssignPush, AssignPushContext, CrewChange } from './types';

/** A helper who becomes the main worker gains the job too. */
const gainersOf = ({ from, to }: CrewChange): string[] =>
  membersOf(to).filter((id) =>
    id === to.assigned_to ? id !== from.assigned_to : !membersOf(from).includes(id),
  );

/**
 * Someone who moves from main worker to helper is still a member, so this isn't a loss.
 */
const losersOf = ({ from, to }: CrewChange): string[] =>
  membersOf(from).filter((id) => !membersOf(to).includes(id));

/** One notice for each member to tell. A member who gains jobs and loses others is told only of the gains. */
export function assignmentPushes(items: readonly CrewChange[], context: AssignPushContext): AssignPush[] {
  const { ownerId, actorId, date, movedToName, inactiveIds } = context;
  const [gains, losses] = [items.flatMap(gainersOf), items.flatMap(losersOf)];
  // A null owner or actor does no harm here, as no member id is null.
  const untold = new Set([ownerId, actorId, ...inactiveIds]);

  function pushFor(personId: string): AssignPush {
    const hasGained = gains.includes(personId);
    // The lists keep repeats, and a person appears at most once per job, so the number of
    // occurrences is the number of jobs.
    const count = (hasGained ? gains : losses).filter((id) => id === personId).length;
    if (!hasGained && movedToName) {
      const params = { count, name: movedToName };
      return { personId, titleKey: 'admin.jobsReassignedTitle', bodyKey: 'admin.jobsMovedTo', params };
    }
    const titleKey = hasGained ? 'admin.jobsAssignedToYouTitle' : 'push.jobRemovedTitle';
    return { personId, titleKey, bodyKey: 'admin.jobsForDate', params: { count, date } };
  }
  // The set removes repeats but keeps first-seen order, so gainers come before those who only
  // lose.
  return [...new Set([...gains, ...losses])].filter((id) => !untold.has(id)).map(pushFor);
}

export function sendAssignmentPushes(pushes: readonly AssignPush[]): void {
  for (const { personId, ...notice } of pushes) {
    // `personId` is split off above, so the rest of the push goes on as the notice, with these
    // texts beside its keys.
    const fallbacks = { fallbackTitle: t(notice.titleKey), fallbackBody: t(notice.bodyKey, notice.params) };
    notifyCrewI18n(personId, { ...notice, ...fallbacks }, { screen: 'OperatorHome' });
  }
}
