import { totalMinutes } from '../../../supabase/functions/_shared/minutesOrUsual';
import { t, tPlural } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import { crewOf } from '@/jobs/crewOf';
import type { JobWithDayTold } from './types';

const NAMES_SHOWN = 3;

/** To one decimal. */
export const hoursOf = (jobs: readonly Job[]): number => Math.round(totalMinutes(jobs) / 6) / 10;

export const nameOf = (job: Job): string => job.clientName || t('term.client');

/** "Ada, Ben, Cal and 2 more" */
export function shortList(names: readonly string[]): string {
  const shown = names.slice(0, NAMES_SHOWN).join(', ');
  const count = names.length - NAMES_SHOWN;
  return count > 0 ? `${shown} ${t('phaseB2.andMore', { count })}` : shown;
}

export const namesLine = (jobs: readonly Job[]): string => shortList(jobs.map(nameOf));

/** What the user should know before these jobs change their day. */
export function caveatsOf(
  jobs: readonly JobWithDayTold[],
  ownerId: string | null,
  crewNames: Readonly<Record<string, string>>,
): string[] {
  const counts = [
    ['calendar.caveatConfirmed', jobs.filter((job) => job.day_told_at).length],
    ['calendar.caveatInvoiced', jobs.filter((job) => job.payment_status === 'invoiced').length],
    ['calendar.caveatPinned', jobs.filter((job) => job.fixed_start_time).length],
  ] as const;
  const lines = counts.filter(([, count]) => count).map(([key, count]) => tPlural(key, count));

  const members = jobs.flatMap((job) => crewOf(job, ownerId ?? ''));
  const crew = [...new Set(members)].map((id) => {
    const [name, count] = [crewNames[id], members.filter((member) => member === id).length];
    return name ? t('calendar.caveatCrewNamed', { count, name }) : t('calendar.caveatCrewGeneric', { count });
  });
  return crew.length ? [...lines, `${crew.join(', ')}.`] : lines;
}
