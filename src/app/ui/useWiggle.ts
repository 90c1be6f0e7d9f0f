import { useEffect, useState } from 'react';
import { Animated, Platform } from 'react-native';

const driver = { easing: (time: number) => time, useNativeDriver: Platform.OS !== 'web' };

/** An angle for the `rotate` of an `Animated.View`: it rocks while something waits. */
export function useWiggle(isOn: boolean) {
  const [swing] = useState(() => new Animated.Value(0));

  useEffect(() => {
    if (!isOn) return;
    const to = (toValue: number) => Animated.timing(swing, { ...driver, toValue, duration: 90 });
    const rocking = Animated.loop(Animated.sequence([to(1), to(-1), to(1), to(0), Animated.delay(2600)]));
    rocking.start();
    return () => {
      rocking.stop();
      swing.setValue(0);
    };
  }, [isOn, swing]);

  return swing.interpolate({ inputRange: [-1, 1], outputRange: ['-12deg', '12deg'] });
}
