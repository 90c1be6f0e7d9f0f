/*
 * Shows a message that slides in from above the screen, waits and slides out again. Mounting
 * starts the animation, and nothing here removes the component when it ends, so that is left to
 * whoever renders it. Touches pass through the banner to what lies beneath.
 */
import { useEffect, useState } from 'react';
import { AccessibilityInfo, Animated, Platform, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

export interface SampleBanner {
  id: number;
  title: string;
  body: string;
}

const SLIDE_MS = 220;
const STAY_MS = 3500;
/**
 * One slide in, the stay and one slide out: 3500 + 2 × 220 = 3940 ms.
 */
export const BANNER_MS = STAY_MS + 2 * SLIDE_MS;

/**
 * A shift on top of the banner's own `top`, with 0 as its resting place.
 */
const ABOVE_THE_SCREEN = -120;

/** Looks like a notice of the phone. Each needs its own `key`. */
export function NoticeBanner({ title, body }: SampleBanner) {
  const styles = useThemedStyles(makeStyles);
  const { top } = useSafeAreaInsets();
  // Created once and kept across renders, so a new render doesn't throw the banner back to its
  // start.
  const [translateY] = useState(() => new Animated.Value(ABOVE_THE_SCREEN));

  useEffect(() => {
    AccessibilityInfo.announceForAccessibility(`${title}. ${body}`);
    // The native driver doesn't exist on the web, so the animation runs in JavaScript there.
    const slideTo = (toValue: number) =>
      Animated.timing(translateY, { toValue, duration: SLIDE_MS, useNativeDriver: Platform.OS !== 'web' });
    const slides = Animated.sequence([slideTo(0), Animated.delay(STAY_MS), slideTo(ABOVE_THE_SCREEN)]);
    slides.start();
    // Stops a running slide when the banner unmounts or its text changes.
    return () => slides.stop();
  }, [translateY, title, body]);

  return (
    <Animated.View
      role="status"
      style={[styles.banner, { top: top + Spacing.sm, transform: [{ translateY }] }]}
    >
      <Icon name="notifications" size={24} color={styles.title.color} />
      <View style={styles.words}>
        <Text style={styles.title}>{title}</Text>
        <Text style={styles.body}>{body}</Text>
      </View>
    </Animated.View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    banner: {
      ...Shadows.floating,
      position: 'absolute',
      right: Spacing.md,
      left: Spacing.md,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgCard,
      pointerEvents: 'none',
    },
    words: { flex: 1 },
    title: textStyles(colors).label,
    body: textStyles(colors).hint,
  });
