import { memo, type Ref, useImperativeHandle, useState } from 'react';
import { Animated, Platform, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Colors } from '@/app/ui/theme';

export interface ConfettiHandle {
  start: () => void;
}

const PIECES = 200;
const ORIGIN = { left: -10, top: 0 };
const FLIGHT_MS = 3500;
const COLORS = [Colors.primary, Colors.successSoft, Colors.warning, Colors.danger, Colors.accentLight];

/** Where a piece flies, in fractions of the screen. */
const throwPiece = (_: unknown, place: number) => ({
  backgroundColor: COLORS[place % COLORS.length],
  across: Math.random(),
  top: Math.random() * 0.45,
  fall: 0.6 + Math.random() * 0.6,
  turns: Math.random() * 12 - 6,
});

/** Bursts from the top left corner, sinks and fades. Touches go through. */
export const Confetti = memo(function Confetti({ ref }: { ref: Ref<ConfettiHandle> }) {
  const { width, height } = useWindowDimensions();
  const [pieces] = useState(() => Array.from({ length: PIECES }, throwPiece));
  const [flight] = useState(() => new Animated.Value(0));

  useImperativeHandle(ref, () => ({
    start() {
      const useNativeDriver = Platform.OS !== 'web';
      flight.setValue(0);
      Animated.timing(flight, {
        toValue: 1,
        duration: FLIGHT_MS,
        easing: (time) => time,
        useNativeDriver,
      }).start();
    },
  }));

  // The burst, its slowing down, and the fall.
  const along = (...outputRange: number[]) =>
    flight.interpolate({ inputRange: [0, 0.06, 0.16, 1], outputRange });
  const opacity = flight.interpolate({ inputRange: [0, 0.7, 1], outputRange: [1, 1, 0] });

  return (
    <View aria-hidden testID="confetti" style={styles.layer}>
      <Animated.View style={[StyleSheet.absoluteFill, { opacity }]}>
        {pieces.map(({ backgroundColor, across, top, fall, turns }, place) => {
          const [x, y] = [across * width, top * height];
          const transform = [
            { translateX: along(0, 0.7 * x, x, 1.1 * x) },
            { translateY: along(0, 0.6 * y, y, y + fall * height) },
            {
              rotate: flight.interpolate({ inputRange: [0, 1], outputRange: ['0deg', `${turns * 360}deg`] }),
            },
          ];
          return <Animated.View key={place} style={[styles.piece, { backgroundColor, transform }]} />;
        })}
      </Animated.View>
    </View>
  );
});

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'none' },
  piece: { position: 'absolute', ...ORIGIN, width: 7, height: 12, borderRadius: 2 },
});
