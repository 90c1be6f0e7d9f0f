import { useEffect, useState } from 'react';
import { Animated, Platform } from 'react-native';

// In browsers, an animation can count as an "interaction", and long lists then render only their first rows while it
// runs. So `isInteraction` is false here. Don't use `Animated.delay`: it always counts as an interaction.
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
