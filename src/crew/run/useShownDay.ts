import { useIsFocused } from '@react-navigation/native';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useAlertDate } from '@/app/header/alertNavigation';
import type { Routes } from '@/app/navigation/routes';
import { getBusinessDateOffset } from '@/core/businessDay';

/** Which day the run shows: today, unless an alert or the arrows have led elsewhere. */
export function useShownDay(params: Routes['OperatorHome'], today: string) {
  const { date, attentionEvent } = params ?? {};
  const [day, setDay] = useAlertDate(date, attentionEvent);
  /** The member chose the day: it stays when they come back from another screen. */
  const [isBrowsing, setIsBrowsing] = useState(false);
  if (isBrowsing && day === today) setIsBrowsing(false);

  // `today` can change overnight, or when the business's time zone is read.
  const [formerToday, setFormerToday] = useState(today);
  if (formerToday !== today) {
    setFormerToday(today);
    if (day === formerToday) setDay(today);
  }

  const show = (next: string, isChosen: boolean): void => {
    setDay(next);
    setIsBrowsing(isChosen);
  };
  return {
    day,
    isBrowsing,
    step: (days: number): void => show(getBusinessDateOffset(day, days), true),
    toToday: (): void => show(today, false),
  };
}

export type ShownDay = ReturnType<typeof useShownDay>;

/** When the member comes back from another screen, reloads the shown day or returns to today. */
export function useReturnToDay(
  shown: ShownDay,
  params: Routes['OperatorHome'],
  today: string,
  reload: () => unknown,
): void {
  const isFocused = useIsFocused();
  const hasLeft = useRef(false);
  const alert = `${params?.date} ${params?.attentionEvent}`;
  const followedAlert = useRef(alert);

  const arrive = useEffectEvent((isBack: boolean) => {
    const isLedByAlert = !!params?.date && followedAlert.current !== alert;
    followedAlert.current = alert;
    if (!isBack) return;
    if (isLedByAlert || shown.isBrowsing || shown.day === today) void reload();
    else shown.toToday();
  });
  useEffect(() => {
    if (isFocused) arrive(hasLeft.current);
    hasLeft.current = !isFocused;
  }, [isFocused, alert]);
}
