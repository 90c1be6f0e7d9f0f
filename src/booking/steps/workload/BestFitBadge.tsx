import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

export function BestFitBadge({ style }: { style?: StyleProp<ViewStyle> }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={[styles.badge, style]}>
      <Text numberOfLines={1} style={styles.text}>
        {t('quickAdd.bestFit')}
      </Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    badge: {
      paddingHorizontal: Spacing.sm,
      paddingTop: 3,
      paddingBottom: 1,
      borderRadius: 10,
      backgroundColor: colors.successStrong,
    },
    text: { ...boldText(13), color: colors.white },
  });
