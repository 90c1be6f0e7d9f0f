import { useEffect } from 'react';
import { AccessibilityInfo, Animated, StyleSheet, Text, View } from 'react-native';
import { boldText, Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { HomeToasts } from '../homeToasts';
import { Confetti } from './Confetti';

/** Lies over the whole home screen, and takes no touches. */
export function HomeToastLayer({ toasts }: { toasts: HomeToasts }) {
  const { toastMessage, toastOpacity, showConfetti, confettiRef } = toasts;
  const styles = useThemedStyles(makeStyles);

  useEffect(() => {
    if (toastMessage) AccessibilityInfo.announceForAccessibility(toastMessage);
  }, [toastMessage]);

  return (
    <View style={styles.layer}>
      {showConfetti ? <Confetti ref={confettiRef} /> : null}
      {toastMessage ? (
        <Animated.View style={[styles.toast, { opacity: toastOpacity }]}>
          <Text role="alert" style={styles.message}>
            {toastMessage}
          </Text>
        </Animated.View>
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    layer: {
      ...StyleSheet.absoluteFill,
      alignItems: 'center',
      justifyContent: 'flex-end',
      paddingHorizontal: Spacing.md,
      pointerEvents: 'none',
    },
    toast: {
      ...Shadows.floating,
      maxWidth: 480,
      // Above the app's own toasts: an error may come right after the good news.
      marginBottom: 164,
      paddingHorizontal: 18,
      paddingVertical: 12,
      borderRadius: Radius.md,
      backgroundColor: colors.textPrimary,
    },
    message: { ...boldText(16), textAlign: 'center', color: colors.bgCard },
  });
