import { useIsFocused, useNavigation, useRoute } from '@react-navigation/native';
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { getBusinessToday, resolveBusinessTz } from '@/core/businessDay';
import type { ScreenProps } from '@/app/navigation/routes';
import { onAppStateChange } from '@/platform/appState';
import { isModalOpen } from '@/platform/layers';
import { type DayEvent, readDay, type ViewedDay, viewedDayAfter } from '../viewedDay';

/** A shorter absence, such as for a photo or a text, may belong to the day on show. */
const AWAY_MS = 10 * 60_000;

export type DayControl = ReturnType<typeof useViewedDay>;

export function useViewedDay() {
  const [viewed, setViewed] = useState<ViewedDay>(() => ({ day: getBusinessToday(), isPinned: false }));
  const moves = useMemo(() => {
    function happen(event: DayEvent): void {
      const today = getBusinessToday();
      setViewed((before) => viewedDayAfter(before, event, today));
    }
    return {
      happen,
      choose: (day: string) => happen({ type: 'chosen', day }),
      /** Shows the day of a date or timestamp. Returns that day, or null for any other text. */
      show: (text: string): string | null => {
        const day = readDay(text, resolveBusinessTz());
        if (day) happen({ type: 'shown', day });
        return day;
      },
    };
  }, []);
  return { ...viewed, ...moves };
}

/** Changes the viewed day when the user comes back, another screen names a day, or today changes. */
export function useDayFollowing(
  viewed: DayControl,
  today: string,
  tzid: string,
  reload: () => Promise<void>,
): void {
  const navigation = useNavigation<ScreenProps<'Home'>['navigation']>();
  const filterDate = useRoute<ScreenProps<'Home'>['route']>().params?.filterDate;
  const isFocused = useIsFocused();
  const hasLeft = useRef(false);
  const former = useRef({ today, tzid });
  const { happen } = viewed;

  // Must run before the effect below, so that a day in `filterDate` wins over today.
  useEffect(() => {
    const { today: formerToday, tzid: formerTzid } = former.current;
    former.current = { today, tzid };
    if (today === formerToday) return;
    // A new morning starts with today's run, even if the user viewed another day in the evening.
    happen(tzid === formerTzid ? { type: 'toToday' } : { type: 'todayChanged', formerToday });
  }, [today, tzid, happen]);

  // After a booking for next week, the phone goes into the pocket. At the next client, it must show today's run.
  const awaySince = useRef<number>(undefined);
  const followApp = useEffectEvent((isInFront: boolean) => {
    const since = (awaySince.current ??= Date.now());
    if (!isInFront) return;
    awaySince.current = undefined;
    // An open sheet may belong to a card of the day on show, and would lose what the user has typed.
    if (Date.now() - since >= AWAY_MS && !isModalOpen()) happen({ type: 'returned' });
  });
  useEffect(() => onAppStateChange((state) => followApp(state === 'active')), []);

  const arrive = useEffectEvent((isBack: boolean) => {
    // Cleared, so that the same day can be asked for again.
    if (filterDate) navigation.setParams({ filterDate: undefined });
    const asked = filterDate ? viewed.show(filterDate) : null;
    if (!isBack) return;
    if (!asked) happen({ type: 'returned' });
    // Reloads only if the viewed day stays the same: a change of the day starts a load anyway.
    if ((asked ?? (viewed.isPinned ? viewed.day : today)) === viewed.day) void reload();
  });
  useEffect(() => {
    if (isFocused) arrive(hasLeft.current);
    hasLeft.current = !isFocused;
  }, [isFocused, filterDate]);
}
