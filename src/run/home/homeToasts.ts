import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { Animated, Platform } from 'react-native';
import type { ConfettiHandle } from './ui/Confetti';

const FADE_MS = 300;
const HOLD_MS = 2000;
// The confetti has to be rendered before it can start.
const CONFETTI_START_MS = 100;
const CONFETTI_MS = 5000;

export type HomeToasts = ReturnType<typeof useHomeToasts>;

/** The home screen's own toast line and its confetti; `HomeToastLayer` draws both. */
export function useHomeToasts() {
  const [toastMessage, setToastMessage] = useState<string | null>(null);
  const [toastOpacity] = useState(() => new Animated.Value(0));
  const [showConfetti, setShowConfetti] = useState(false);
  const confettiRef = useRef<ConfettiHandle>(null);
  const celebrated = useRef<string>(undefined);
  const scheduleToast = useSchedule();
  const scheduleConfetti = useSchedule();

  const showToast = useCallback(
    (text: string) => {
      const useNativeDriver = Platform.OS !== 'web';
      const fade = (toValue: number) =>
        Animated.timing(toastOpacity, { toValue, duration: FADE_MS, useNativeDriver }).start();
      toastOpacity.setValue(0);
      setToastMessage(text);
      fade(1);
      scheduleToast([FADE_MS + HOLD_MS, () => fade(0)], [2 * FADE_MS + HOLD_MS, () => setToastMessage(null)]);
    },
    [toastOpacity, scheduleToast],
  );

  /** Does nothing for the key that was celebrated last. */
  const triggerConfetti = useCallback(
    (key: string) => {
      if (key === celebrated.current) return;
      celebrated.current = key;
      setShowConfetti(true);
      scheduleConfetti(
        [CONFETTI_START_MS, () => confettiRef.current?.start()],
        [CONFETTI_MS, () => setShowConfetti(false)],
      );
    },
    [scheduleConfetti],
  );

  return useMemo(
    () => ({ toastMessage, toastOpacity, showConfetti, confettiRef, showToast, triggerConfetti }),
    [toastMessage, toastOpacity, showConfetti, showToast, triggerConfetti],
  );
}

/** Runs steps after their delays. The next schedule, or closing the screen, drops those that still wait. */
function useSchedule() {
  const timers = useRef<ReturnType<typeof setTimeout>[]>([]);
  const schedule = useCallback((...steps: [ms: number, step: () => void][]) => {
    for (const timer of timers.current) clearTimeout(timer);
    timers.current = steps.map(([ms, step]) => setTimeout(step, ms));
  }, []);
  useEffect(() => () => schedule(), [schedule]);
  return schedule;
}
