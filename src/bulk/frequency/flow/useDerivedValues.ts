/*
 * Computes everything that follows from the flow's values, so that none of it has to be stored and
 * kept in step. The data runs in one direction: the book gives the candidates, the selected ids
 * narrow them, the plan is made from those, and the notes and the permission to start come from
 * the plan. It reads the values and never writes to the store.
 */
import { useMemo } from 'react';
import { suggestTarget } from '../intervals';
import { planChange } from '../planChange';
import { memberName, type NameOf } from '../texts';
import { directionOf, notChangingOf, nthChangesOf } from './planNotes';
import { cardsShown, chipListOf, isSelectable, LAST_CHANGE_CHIP, nthLeftOutOf, peopleIn } from './selection';
import { notPutBackItemsOf } from './steering';
import type { FlowValues } from './store';

export type DerivedValues = ReturnType<typeof useDerivedValues>;

/**
 * The values that are computed from the flow's state. The plan is memoised: typing a search doesn't compute it again.
 */
export function useDerivedValues(values: FlowValues) {
  const { book, selected, chips, search, crew, continuing, target, rule, chosen, change } = values;
  // Memoised so that the fallback stays the same empty array between renders; a new one each time
  // would make the memos below run again.
  const candidates = useMemo(() => book?.candidates ?? [], [book]);
  const chipList = useMemo(() => chipListOf(candidates), [candidates]);
  const people = useMemo(() => (book ? peopleIn(book) : []), [book]);
  const visibleCards = useMemo(
    () => (book ? cardsShown(book, chips, search, crew) : []),
    [book, chips, search, crew],
  );
  // Ids that are missing from the current book, or whose series can't be selected now, drop out
  // here. The plan and the counts therefore rest on this list and not on `selected`.
  const selectedCandidates = useMemo(
    () =>
      candidates.filter((series) => selected.has(series.head_job_id) && isSelectable(series, !!continuing)),
    [candidates, selected, continuing],
  );
  // Null until there is a book, a target and at least one usable series.
  const plan = useMemo(
    () =>
      book && target && selectedCandidates.length
        ? planChange(book, selectedCandidates, target, rule, book.business_id, chosen)
        : null,
    [book, selectedCandidates, target, rule, chosen],
  );
  const nthChanges = useMemo(() => nthChangesOf(plan, target), [plan, target]);

  // Compares by object identity, which works because both lists are filtered from the same book.
  // If three series are selected and one of them is visible, `hiddenSelected` is 2.
  const shown = new Set(visibleCards);
  const isFromLastChange = chips.size === 1 && chips.has(LAST_CHANGE_CHIP);
  // Each confirmation is needed only if there is something to confirm. Two days in `overDays` with
  // `overAck` false keep `canChange` false, even if `nthAck` is true.
  const isAcknowledged = (!plan?.overDays.length || values.overAck) && (!nthChanges.length || values.nthAck);
  const nameOf: NameOf = (userId) => memberName(book, userId);

  return {
    candidates,
    chipList,
    people,
    visibleCards,
    selectedCandidates,
    hiddenSelected: selectedCandidates.filter((series) => !shown.has(series)).length,
    nthLeftOut: nthLeftOutOf(candidates, chips, selected),
    suggested: selectedCandidates.length ? suggestTarget(selectedCandidates, isFromLastChange) : null,
    direction: directionOf(selectedCandidates, target),
    plan,
    notChanging: notChangingOf(values, plan),
    nthChanges,
    canChange: !!plan?.items.length && isAcknowledged,
    keptItems: notPutBackItemsOf(values.detail),
    lastChange: book?.last_change ?? null,
    notified: Object.entries(change?.crew_notice ?? {})
      .filter(([, state]) => state === 'sent')
      .map(([userId]) => nameOf(userId)),
    nameOf,
  };
}
