import { intervalDays } from '../intervals';
import type { DateRule, FrequencyChangeBook, FrequencyChangeCandidate as Candidate } from '../types';
import type { FlowValues } from './store';

export const LAST_CHANGE_CHIP = '__last';

type Keys = ReadonlySet<string>;

/** Whether a chip may tick the series. Chips leave out series that have items on only some visits. */
const pickable = (series: Candidate) => !series.blocked && !series.nth_items;

/** Series that still wait in a paused change can only be selected to continue that change. */
export const isSelectable = ({ blocked }: Candidate, isContinuing: boolean): boolean =>
  !blocked || (isContinuing && blocked === 'in_change');

export const matchesChips = (series: Candidate, chips: Keys): boolean =>
  chips.has(series.frequency) || (series.in_last_change && chips.has(LAST_CHANGE_CHIP));

export const headIds = (series: Candidate[]): string[] => series.map((one) => one.head_job_id);

export function chipListOf(candidates: Candidate[]): { key: string; count: number }[] {
  const offered = candidates.filter(pickable);
  const frequencies = [...new Set(offered.map((series) => series.frequency))];
  frequencies.sort((a, b) => (intervalDays(a) ?? 999) - (intervalDays(b) ?? 999));
  return [LAST_CHANGE_CHIP, ...frequencies]
    .map((key) => ({ key, count: offered.filter((series) => matchesChips(series, new Set([key]))).length }))
    .filter(({ count }) => count > 0);
}

const workersOf = (series: Candidate, ownerId: string) =>
  [series.assigned_to ?? ownerId, series.helper_id].filter((id) => id !== null);

export const peopleIn = ({ candidates, business_id }: FrequencyChangeBook): string[] => [
  ...new Set(candidates.flatMap((series) => workersOf(series, business_id))),
];

export function cardsShown(book: FrequencyChangeBook, chips: Keys, search: string, crew: string | null) {
  const sought = search.trim().toLowerCase();
  return book.candidates.filter(
    (series) =>
      (!chips.size || matchesChips(series, chips)) &&
      `${series.client_name ?? ''} ${series.address ?? ''}`.toLowerCase().includes(sought) &&
      (!crew || workersOf(series, book.business_id).includes(crew)),
  );
}

export const nthLeftOutOf = (candidates: Candidate[], chips: Keys, selected: Keys): Candidate[] =>
  candidates.filter(
    (series) =>
      matchesChips(series, chips) && !series.blocked && series.nth_items && !selected.has(series.head_job_id),
  );

export function toggled(keys: Keys, key: string): Set<string> {
  const next = new Set(keys);
  if (!next.delete(key)) next.add(key);
  return next;
}

/** Switching a chip on ticks its series. Switching it off unticks those that no other chip includes. */
export function withChipToggled(
  candidates: Candidate[],
  before: Pick<FlowValues, 'chips' | 'selected'>,
  key: string,
) {
  const chips = toggled(before.chips, key);
  const selected = new Set(before.selected);
  for (const series of candidates.filter((one) => matchesChips(one, new Set([key])))) {
    if (chips.has(key) && pickable(series)) selected.add(series.head_job_id);
    if (!matchesChips(series, chips)) selected.delete(series.head_job_id);
  }
  return { chips, selected };
}

/** Picked dates hold only for the target and rule under which they were picked. */
export const withTarget = (before: FlowValues, target: string | null, rule: DateRule): Partial<FlowValues> =>
  target === before.target && rule === before.rule ? {} : { target, rule, chosen: {}, overAck: false };
