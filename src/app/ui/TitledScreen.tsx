import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { t } from '@/i18n/messages';
import { AppHeader } from '../header/AppHeader';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from './theme';

interface Props {
  titleKey: string;
  /** Without the way to other screens, which aren't there yet. */
  beforeApp?: boolean;
  children?: ReactNode;
}

/** A screen's header, for screens that have little to show yet. */
export function TitledScreen({ titleKey, beforeApp, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  const title = t(titleKey);
  return (
    <View style={styles.screen}>
      {beforeApp ? <PlainTitle title={title} /> : <AppHeader title={title} />}
      {children}
    </View>
  );
}

function PlainTitle({ title }: { title: string }) {
  const { top } = useSafeAreaInsets();
  const styles = useThemedStyles(makeStyles);
  return (
    <Text role="heading" style={[styles.title, { paddingTop: top + Spacing.md }]}>
      {title}
    </Text>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    title: { ...boldText(20), paddingBottom: Spacing.md, textAlign: 'center', color: colors.textPrimary },
  });
