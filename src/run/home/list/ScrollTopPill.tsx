import { useEffect, useState } from 'react';
import { Animated, Platform, Pressable, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { tPlural } from '@/i18n/messages';

interface Props {
  isShown: boolean;
  jobCount: number;
  onPress: () => void;
}

/** Floats over a run that is scrolled down, and leads back to its top. */
export function ScrollTopPill({ isShown, jobCount, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [opacity] = useState(() => new Animated.Value(0));

  useEffect(() => {
    const fade = isShown ? { toValue: 1, duration: 200 } : { toValue: 0, duration: 150 };
    Animated.timing(opacity, { ...fade, useNativeDriver: Platform.OS !== 'web' }).start();
  }, [isShown, opacity]);

  return (
    <Animated.View aria-hidden={!isShown} style={[styles.place, { opacity }, !isShown && styles.untouchable]}>
      <Pressable
        role="button"
        disabled={!isShown}
        onPress={onPress}
        style={[styles.pill, !isShown && styles.untouchable]}
      >
        <Icon name="chevron-up" size={18} color={styles.label.color} />
        <Text style={styles.label}>{tPlural('calendar.jobsCount', jobCount)}</Text>
      </Pressable>
    </Animated.View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    place: { position: 'absolute', bottom: 34, alignSelf: 'center' },
    untouchable: { pointerEvents: 'none' },
    pill: {
      ...Shadows.floating,
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
      paddingHorizontal: Spacing.md,
      borderRadius: 24,
      backgroundColor: colors.textPrimary,
    },
    label: { ...boldText(15), color: colors.bgCard },
  });
