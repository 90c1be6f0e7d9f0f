import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from './theme';

interface Props {
  titleKey: string;
  children?: ReactNode;
}

/** A screen's header, for screens that have little to show yet. */
export function TitledScreen({ titleKey, children }: Props) {
  useLanguage();
  const { top } = useSafeAreaInsets();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={[styles.screen, { paddingTop: top }]}>
      <Text role="heading" style={styles.title}>
        {t(titleKey)}
      </Text>
      {children}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    title: { ...boldText(20), padding: Spacing.md, textAlign: 'center', color: colors.textPrimary },
  });
