import { useEffect, useState } from 'react';
import { Animated, Platform, StyleSheet, View } from 'react-native';
import type { MapMood } from './itinerary';
import { PLAIN_LAND } from './mapStyle';

/** The colour of the map's land, and the wash that lies over all of it. */
export const ATMOSPHERE_COLORS: Record<MapMood, { land: string; tint: string }> = {
  neutral: { land: PLAIN_LAND, tint: 'transparent' },
  sun: { land: '#F2EFE2', tint: 'rgba(241,190,54,0.045)' },
  hot: { land: '#F3EBDC', tint: 'rgba(238,174,40,0.07)' },
  cold: { land: '#E5ECF4', tint: 'rgba(85,146,210,0.06)' },
  cloud: { land: '#E2E5E8', tint: 'rgba(76,88,103,0.055)' },
  rain: { land: '#DFE8ED', tint: 'rgba(71,109,142,0.06)' },
};

const SUN_OPACITY: Partial<Record<MapMood, number>> = { sun: 0.07, hot: 0.12 };
const STREAKS = [0, 1, 2, 3, 4, 5, 6];

interface Props {
  kind: MapMood;
  /** Whether falling rain may be drawn. */
  animate: boolean;
  /** The map's height, with the text under it */
  height: number;
}

/** The day's weather over a map: decoration alone. */
export function MapWeatherAtmosphere({ kind, animate, height }: Props) {
  const sunOpacity = SUN_OPACITY[kind];
  return (
    <View
      aria-hidden
      testID={`map-weather-${kind}`}
      style={[styles.layer, { backgroundColor: ATMOSPHERE_COLORS[kind].tint }]}
    >
      {sunOpacity ? <View style={[styles.sun, { opacity: sunOpacity }]} /> : null}
      {kind === 'rain' &&
        animate &&
        STREAKS.map((index) => <RainDrop key={index} index={index} height={height} />)}
    </View>
  );
}

/** Each streak waits and falls for a time of its own, so that they drift out of step. */
function RainDrop({ index, height }: { index: number; height: number }) {
  const [cycle] = useState(() => new Animated.Value(0));
  const waitMs = 173 * index;
  const duration = waitMs + 2300 + 137 * index;

  // The wait is part of the same animation: a loop of two animations would need JavaScript at each turn.
  useEffect(() => {
    cycle.setValue(0);
    const falling = Animated.loop(
      Animated.timing(cycle, {
        toValue: 1,
        duration,
        easing: (time) => time,
        isInteraction: false,
        useNativeDriver: Platform.OS !== 'web',
      }),
    );
    falling.start();
    return () => falling.stop();
  }, [cycle, duration, height]);

  const fallen = cycle.interpolate({
    inputRange: [waitMs / duration, 1],
    outputRange: [0, 1],
    extrapolate: 'clamp',
  });
  const opacity = fallen.interpolate({ inputRange: [0, 0.12, 0.8, 1], outputRange: [0, 0.18, 0.18, 0] });
  const translateY = fallen.interpolate({ inputRange: [0, 1], outputRange: [-30, height + 30] });
  return (
    <Animated.View
      style={[
        styles.streak,
        { left: `${8 + 13 * index}%`, opacity, transform: [{ translateY }, { rotate: '12deg' }] },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  layer: { position: 'absolute', inset: 0, overflow: 'hidden', pointerEvents: 'none' },
  sun: {
    position: 'absolute',
    top: -110,
    right: -60,
    width: 180,
    height: 180,
    borderRadius: 90,
    backgroundColor: '#F0BD3D',
  },
  streak: {
    position: 'absolute',
    top: 0,
    width: 1.5,
    height: 17,
    borderRadius: 2,
    backgroundColor: '#3C6F96',
  },
});
