import { useEffect, useState } from 'react';
import { AccessibilityInfo, LayoutAnimation, Platform } from 'react-native';

/** Whether the user asked the system for less motion. True while unknown. */
export function useReducedMotion(): boolean {
  const [isReduced, setIsReduced] = useState<boolean>();
  useEffect(() => {
    AccessibilityInfo.isReduceMotionEnabled().then(
      (answer) => setIsReduced((changed) => changed ?? answer),
      () => {},
    );
    const subscription = AccessibilityInfo.addEventListener('reduceMotionChanged', setIsReduced);
    return () => subscription.remove();
  }, []);
  return isReduced ?? true;
}

/** Animates what the next render moves or resizes. Has no effect in browsers. */
export function animateNextLayout(): void {
  if (Platform.OS !== 'web') LayoutAnimation.configureNext(LayoutAnimation.Presets.easeInEaseOut);
}
