import { useEffect, useState } from 'react';
import { Animated, Platform, StyleSheet, View } from 'react-native';
import { useTheme } from '@/app/ui/theme';

const PLACES = [0, 1, 2];

export const TypingDots = () => (
  <View aria-hidden style={styles.row}>
    {PLACES.map((place) => (
      <Dot key={place} place={place} />
    ))}
  </View>
);

function Dot({ place }: { place: number }) {
  const { textMuted } = useTheme();
  const [translateY] = useState(() => new Animated.Value(0));

  useEffect(() => {
    const to = (toValue: number, delay = 0) =>
      Animated.timing(translateY, {
        toValue,
        duration: 300,
        delay,
        useNativeDriver: Platform.OS !== 'web',
        isInteraction: false,
      });
    const hopping = Animated.loop(Animated.sequence([to(-6, place * 150), to(0)]));
    hopping.start();
    return () => hopping.stop();
  }, [place, translateY]);

  return <Animated.View style={[styles.dot, { backgroundColor: textMuted, transform: [{ translateY }] }]} />;
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 4, height: 22, paddingBottom: 6 },
  dot: { width: 8, height: 8, borderRadius: 4 },
});
