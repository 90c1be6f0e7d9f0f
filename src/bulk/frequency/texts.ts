/*
 * Turns the codes, dates and minutes of a frequency change into translated text for display. Fixed
 * tables map stored names and server codes to text keys, and the functions look them up with a
 * fallback, so that an unknown code still gives a readable line. The line builders share
 * `clientName` and `joinWithDots`, which deal with missing values.
 */
import { t, type TextKey } from '@/i18n/messages';
import type { Frequency } from '@/jobs/frequencies';
import { dayLabel } from '../move/dayLabel';
import type {
  BlockCode,
  FrequencyChangeBook,
  FrequencyChangeCandidate,
  FrequencyChangeDayLoad,
  FrequencyChangeItem,
  FrequencyChangePlanItem,
} from './types';

type Texts = Partial<Record<string, TextKey>>;
export type NameOf = (userId: string | null | undefined) => string;

/**
 * The `Record` part makes the compiler demand a text for each `Frequency`, while `Texts` lets any
 * stored string be looked up and give undefined. Both four-week names share one text.
 */
const EVERY: Texts & Record<Frequency, TextKey> = {
  Daily: 'changeFrequency.every.daily',
  Weekly: 'changeFrequency.every.weekly',
  Fortnightly: 'changeFrequency.every.fortnightly',
  '3 Weekly': 'changeFrequency.every.threeWeekly',
  'Monthly (4w)': 'changeFrequency.every.monthly4w',
  'Every 4 Weeks': 'changeFrequency.every.monthly4w',
  '6 Weekly': 'changeFrequency.every.sixWeekly',
  'Bi-Monthly (8w)': 'changeFrequency.every.biMonthly',
  Quarterly: 'changeFrequency.every.quarterly',
  '6 Months': 'changeFrequency.every.sixMonths',
};

/**
 * A code added to `BlockCode` doesn't compile until it has a text here.
 */
const BLOCK_TEXT: Record<BlockCode, TextKey> = {
  season_plan: 'changeFrequency.blocked.season_plan',
  unknown_frequency: 'changeFrequency.blocked.unknown_frequency',
  has_work: 'changeFrequency.blocked.has_work',
  future_work: 'changeFrequency.blocked.future_work',
  later_done: 'changeFrequency.blocked.later_done',
  out_of_order: 'changeFrequency.blocked.out_of_order',
  future_differs: 'changeFrequency.blocked.future_differs',
  series_ends: 'changeFrequency.blocked.series_ends',
  in_change: 'changeFrequency.blocked.in_change',
};

/**
 * Keyed by the `reason` of an item. Several codes share a text where the difference doesn't matter
 * to the reader, such as `gone` having its own but `not_pending` reading like `not_open`.
 */
const NOT_CHANGED: Texts = {
  changed_since: 'changeFrequency.reason.changed_since',
  lineage_changed_or_incomplete: 'changeFrequency.reason.changed_since',
  gone: 'changeFrequency.reason.gone',
  not_open: 'changeFrequency.reason.not_open',
  not_pending: 'changeFrequency.reason.not_open',
  season_plan: 'changeFrequency.reason.season_plan',
  seasonal_visit_delete_refused: 'changeFrequency.reason.season_plan',
  has_work: 'changeFrequency.reason.has_work',
  source_has_recorded_work: 'changeFrequency.reason.has_work',
  future_work: 'changeFrequency.reason.future_work',
  future_visit_has_recorded_work: 'changeFrequency.reason.future_work',
  later_done: 'changeFrequency.reason.later_done',
  out_of_order: 'changeFrequency.reason.out_of_order',
  future_differs: 'changeFrequency.reason.future_differs',
  series_ends: 'changeFrequency.reason.series_ends',
  due_today: 'changeFrequency.reason.due_today',
  busy: 'changeFrequency.reason.busy',
  left_by_owner: 'changeFrequency.reason.left_by_owner',
  invalid_date: 'changeFrequency.reason.invalid_date',
  no_change: 'changeFrequency.reason.no_change',
  lock_clash: 'changeFrequency.reason.lock_clash',
};

const NOT_PUT_BACK: Texts = {
  next_visit_changed: 'changeFrequency.kept.next_visit_changed',
  old_visit_changed: 'changeFrequency.kept.old_visit_changed',
  date_passed: 'changeFrequency.kept.date_passed',
};

/** Such as "Every 2 weeks". A frequency that has no text is shown by its stored name. */
export function everyLabel(frequency?: string | null): string {
  // A missing frequency is looked up as an empty text, finds no entry and ends as an empty label.
  const key = EVERY[frequency ?? ''];
  return key ? t(key) : (frequency ?? '');
}

/** A newer server may block a series for a reason that this version has no text for. */
export const blockText = (code: BlockCode): string =>
  t(BLOCK_TEXT[code] ?? 'changeFrequency.blocked.unknown_frequency');

/**
 * Uses `||`, so an empty name is replaced as well as a null one.
 */
export const clientName = (row: { client_name: string | null }): string =>
  row.client_name || t('term.client');

/**
 * Without labels the joined text is empty and is filtered out, so no colon is left hanging.
 */
export const nthBadge = ({ nth_labels }: FrequencyChangeCandidate): string =>
  [t('changeFrequency.nthBadge'), nth_labels.join(', ')].filter(Boolean).join(': ');

/**
 * Accepts false, so a caller can pass `condition && text` for an optional part.
 */
export const joinWithDots = (...parts: (string | null | false)[]): string =>
  parts.filter(Boolean).join(' · ');

const itemLine = (item: FrequencyChangeItem, why: TextKey) =>
  `${joinWithDots(clientName(item), item.service_type)}: ${t(why)}`;

/**
 * An item without a reason, or with an unknown one, gets the general error text.
 */
export const notChangedLine = (item: FrequencyChangeItem): string =>
  itemLine(item, NOT_CHANGED[item.reason ?? ''] ?? 'changeFrequency.reason.error');

/**
 * Unknown refusals are put down to a changed future visit.
 */
export const notPutBackLine = (item: FrequencyChangeItem): string =>
  itemLine(item, NOT_PUT_BACK[item.put_back_refused ?? ''] ?? 'changeFrequency.kept.future_visit_changed');

export const plannedLine = ({ candidate, plannedDate }: FrequencyChangePlanItem): string =>
  t('changeFrequency.example', {
    name: clientName(candidate),
    from: dayLabel(candidate.next_date),
    to: dayLabel(plannedDate),
  });

/**
 * Expects whole minutes. 125 gives 2 hours and a rest of 5, padded to "2 h 05"; 59 stays in
 * minutes.
 */
export const workTime = (minutes: number): string =>
  minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${String(minutes % 60).padStart(2, '0')}`;

export const dayLine = (day: FrequencyChangeDayLoad, nameOf: NameOf): string =>
  t('changeFrequency.dayLine', {
    date: dayLabel(day.date),
    person: nameOf(day.person),
    before: workTime(day.before),
    after: workTime(day.after),
  });

export function memberName(book: FrequencyChangeBook | null, userId: string | null | undefined): string {
  const name = book?.members.find((member) => member.user_id === userId)?.name;
  // Before the book has loaded, the owner can't be told from the crew, so the general crew text is
  // used. A crew member who is really called "User" keeps that name.
  if (!book || userId !== book.business_id) return name || t('changeFrequency.crewMember');
  // "User" is a placeholder, not the owner's name.
  return name && name !== 'User' ? name : t('changeFrequency.owner');
}

/** Such as "SB + T". Empty if the business has only one member. */
export function crewInitials(book: FrequencyChangeBook, series: FrequencyChangeCandidate): string {
  if (book.members.length <= 1) return '';
  // Takes the first letter of at most two words, so a one-word name gives a single letter.
  const initialsOf = (userId: string | null) =>
    memberName(book, userId)
      .trim()
      .split(/\s+/, 2)
      .map(([first = '']) => first.toUpperCase())
      .join('');
  // An unassigned series counts as the owner's. An absent helper must be dropped before the names
  // are looked up, or the initials of the crew text would appear for nobody.
  return [series.assigned_to ?? book.business_id, series.helper_id]
    .filter(Boolean)
    .map(initialsOf)
    .join(' + ');
}
