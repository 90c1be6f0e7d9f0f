/*
 * Works out what a planned change means for the user, purely from the arguments and without
 * touching the store. The direction compares the interval of each selected series with the
 * target's. The other two functions accept a null plan: then there are no changed items to list,
 * and the reasons come from the book and the chips alone.
 */
import { t } from '@/i18n/messages';
import { intervalDays } from '../intervals';
import { nthItems } from '../seriesVisits';
import { blockText, clientName, nthBadge } from '../texts';
import type { FrequencyChangeCandidate as Candidate, FrequencyChangePlan } from '../types';
import { isSelectable, matchesChips, nthLeftOutOf } from './selection';
import type { FlowValues } from './store';

/** Whether the visits become more frequent ("forward") or less frequent ("out"). */
export function directionOf(selected: Candidate[], target: string | null): 'forward' | 'out' | 'mixed' {
  const days = intervalDays(target);
  if (!days) return 'mixed';
  // A frequency without an interval counts as 0 days, so it falls below the target and pulls
  // towards "out".
  const current = selected.map((series) => intervalDays(series.frequency) ?? 0);
  const someLonger = current.some((interval) => interval > days);
  const someShorter = current.some((interval) => interval < days);
  // The two flags are equal if the series disagree or if none differs. With a target of 14 days, 7
  // and 28 give true and true, while 14 alone or an empty selection gives false and false.
  if (someLonger === someShorter) return 'mixed';
  return someLonger ? 'forward' : 'out';
}

/** The items that come on every n-th visit, with the weeks between them before and after the change. */
export function nthChangesOf(plan: FrequencyChangePlan | null, target: string | null) {
  const days = intervalDays(target);
  if (!plan || !days) return [];
  // For an item on every 3rd visit, going from 14 to 7 days gives 14 * 3 / 7 = 6 weeks before and
  // 3 after. A series whose own frequency has no interval borrows the target's, so both numbers
  // are then equal.
  return plan.items
    .filter(({ candidate }) => candidate.nth_items)
    .map(({ candidate }) => ({
      candidate,
      items: nthItems(candidate).map(({ label, every }) => ({
        label,
        every,
        fromWeeks: Math.round(((intervalDays(candidate.frequency) ?? days) * every) / 7),
        toWeeks: Math.round((days * every) / 7),
      })),
    }));
}

const note = (series: Candidate, reason: string) => ({ name: clientName(series), reason });

/** The series that the user may expect to change and that won't, each with the reason. */
export function notChangingOf(
  { book, chips, selected, continuing }: FlowValues,
  plan: FrequencyChangePlan | null,
): { name: string; reason: string }[] {
  const candidates = book?.candidates ?? [];
  // Without chips nothing matches, so blocked series are named only once a chip covers them.
  const left = candidates.filter(
    (series) => matchesChips(series, chips) && !isSelectable(series, !!continuing),
  );
  return [
    ...left.flatMap((series) => (series.blocked ? [note(series, blockText(series.blocked))] : [])),
    ...nthLeftOutOf(candidates, chips, selected).map((series) => note(series, nthBadge(series))),
    ...(plan?.clashes ?? []).map(({ candidate }) => note(candidate, t('changeFrequency.reason.lock_clash'))),
    ...(plan?.ends ?? []).map((series) => note(series, t('changeFrequency.reason.series_ends'))),
  ];
}
