import { useEffect, useState } from 'react';
import { Animated, Platform } from 'react-native';

// In browsers, long lists render only their first rows while an "interaction" runs. So this animation must not count as
// one, and can't use `Animated.delay`.
const driver = {
  easing: (time: number) => time,
  useNativeDriver: Platform.OS !== 'web',
  isInteraction: false,
};

/** An angle for the `rotate` of an `Animated.View`, which rocks while `isOn` is true. */
export function useWiggle(isOn: boolean) {
  const [swing] = useState(() => new Animated.Value(0));

  useEffect(() => {
    if (!isOn) return;
    const to = (toValue: number, duration = 90) => Animated.timing(swing, { ...driver, toValue, duration });
    const rocking = Animated.loop(Animated.sequence([to(1), to(-1), to(1), to(0), to(0, 2600)]));
    rocking.start();
    return () => {
      rocking.stop();
      swing.setValue(0);
    };
  }, [isOn, swing]);

  return swing.interpolate({ inputRange: [-1, 1], outputRange: ['-12deg', '12deg'] });
}
