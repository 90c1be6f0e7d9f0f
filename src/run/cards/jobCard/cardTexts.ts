import { getCachedCountry } from '@/core/identity';
import { formatDistance } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { isItemActive, parseTemplate } from '@/invoicing/lines/recurringTemplate';
import type { CrewPerson } from '../crewColors';
import type { RunJob } from './types';

// The texts of a full card.

/** "25 min · 12.3 km from home" */
export function travelText({ travel_time = 0, travel_distance_km, from_home }: RunJob): string | null {
  if (travel_time <= 0 || typeof travel_distance_km !== 'number') return null;
  const drive = { dist: formatDistance(travel_distance_km), mins: driveText(Math.round(travel_time)) };
  const text = t(from_home ? 'jobCard.travelFromHome' : 'jobCard.travelFromPrevious', drive);
  return text.replace(/^ · /, '');
}

function driveText(minutes: number): string {
  if (minutes < 60) return minutes ? `${minutes} min` : '';
  const hours = `${Math.floor(minutes / 60)}h`;
  return minutes % 60 ? `${hours} ${minutes % 60}m` : hours;
}

/** How far the job's series has come, or when it ends. */
export function seriesText(job: RunJob): string | null {
  const { visit_number, end_after_visits, end_on_date } = job;
  if (end_after_visits && typeof visit_number === 'number') {
    return t('jobCard.visitOf', { n: visit_number, total: end_after_visits });
  }
  if (job.seasonal_plan_id || !end_on_date) return null;
  return t('jobCard.until', { date: shortDate(end_on_date) });
}

/** Month first in the US, and while the country isn't known. */
function shortDate(isoDay: string): string {
  const [, month, day] = isoDay.split('-');
  if (!day) return isoDay;
  const country = getCachedCountry();
  return country && country !== 'US' ? `${day}/${month}` : `${month}/${day}`;
}

/** This visit's extras that don't always come. For the crew's open jobs, all work that the title doesn't tell. */
export function dueExtrasText({ recurring_items, visit_number, furtherWork }: RunJob): string | null {
  // An empty `furtherWork` means no extras, even if `recurring_items` has one for this visit: the owner may have
  // removed it.
  if (furtherWork !== undefined) return furtherWork && t('jobCard.cadenceDueOne', { item: furtherWork });
  const [first, ...others] = (parseTemplate(recurring_items)?.items ?? []).filter(
    (extra) => extra.every_n_visits > 1 && isItemActive(extra, visit_number ?? 1),
  );
  if (!first) return null;
  const key = others.length ? 'jobCard.cadenceDueMore' : 'jobCard.cadenceDueOne';
  return t(key, { item: first.description, count: others.length });
}

/** The assignee, then the helper. */
export function peopleOf(job: RunJob): CrewPerson[] {
  const { assigned_to, assigned_to_name, helper_id, helper_name } = job;
  const people: CrewPerson[] = [];
  if (assigned_to && assigned_to_name)
    people.push({ name: assigned_to_name, color: job.assigned_to_color ?? null });
  if (helper_id && helper_name && helper_id !== assigned_to) {
    people.push({ name: helper_name, color: job.helper_color ?? null });
  }
  return people;
}
