import { useEffect, useRef, useState } from 'react';
import type { AttentionAlert } from '../attention/alertStore';
import { getBusinessToday, isIsoDay } from '@/core/businessDay';

let taps = 0;

/** Each tap gets a new number, so that a screen which is already open reacts too. */
export const newAlertTap = () => ({ attentionEvent: String(++taps) });

export const alertNavigationParams = ({ target }: AttentionAlert) => ({ ...target.params, ...newAlertTap() });

/** The day that a screen shows. Each tap on an alert brings back the alert's day. */
export function useAlertDate(date?: string, attentionEvent?: string) {
  const wanted = isIsoDay(date) ? date : undefined;
  const [day, setDay] = useState(() => wanted ?? getBusinessToday());
  const [followed, setFollowed] = useState({ wanted, attentionEvent });
  if (followed.wanted !== wanted || followed.attentionEvent !== attentionEvent) {
    setFollowed({ wanted, attentionEvent });
    if (wanted) setDay(wanted);
  }
  return [day, setDay] as const;
}

/** Opens the payments once for each tap that asks for them. `onHandled` must clear the params. */
export function usePaymentAlertRoute(
  tab: string | undefined,
  attentionEvent: string | undefined,
  openPayments: () => void,
  onHandled: () => void,
): void {
  const handled = useRef<string>(undefined);
  useEffect(() => {
    const event = tab === 'payments' ? (attentionEvent ?? 'direct') : undefined;
    if (event === handled.current) return;
    handled.current = event;
    if (!event) return;
    openPayments();
    onHandled();
  }, [tab, attentionEvent, openPayments, onHandled]);
}
