import { useEffect, useState } from 'react';
import { Animated, Platform, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, useTheme } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t } from '@/i18n/messages';
import { useSettingsStore } from './useSettingsStore';

const SHOWN_MS = 800;
const FADE_MS = 2000;

interface Props {
  /** Covers the view's top edge, so that no switch moves away under a finger. */
  floats?: boolean;
}

/** "All changes saved", for a moment after each autosave. */
export function SavedBanner({ floats }: Props) {
  const { savedBanners } = useSettingsStore().settings;
  // The banner isn't shown for saves from before this view opened.
  const [gone, setGone] = useState(savedBanners);
  const [opacity] = useState(() => new Animated.Value(1));
  const { color, backgroundColor } = toneColors(useTheme(), 'success');

  useEffect(() => {
    if (savedBanners === gone) return;
    opacity.setValue(1);
    const fade = Animated.timing(opacity, {
      toValue: 0,
      delay: SHOWN_MS,
      duration: FADE_MS,
      useNativeDriver: Platform.OS !== 'web',
    });
    fade.start(({ finished }) => finished && setGone(savedBanners));
    return () => fade.stop();
  }, [savedBanners, gone, opacity]);

  if (savedBanners === gone) return null;
  return (
    <Animated.View
      role="status"
      style={[styles.banner, floats && styles.floating, { opacity, backgroundColor }]}
    >
      <Icon name="checkmark-circle" size={18} color={color} />
      <Text style={[styles.text, { color }]}>{t('settings.allSaved')}</Text>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  banner: {
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.sm,
    paddingHorizontal: Spacing.md,
    paddingVertical: Spacing.xs,
    borderRadius: Radius.md,
  },
  floating: { position: 'absolute', top: 2, zIndex: 1, pointerEvents: 'none' },
  text: boldText(14),
});
