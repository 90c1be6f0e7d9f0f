/*
 * Puts the app header with a translated title above a screen's content. It passes on nothing but
 * the title, so such a screen gets the header's default buttons, and the content brings its own
 * layout.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { t, type TextKey } from '@/i18n/messages';
import { AppHeader } from './AppHeader';
import { type ThemePalette, useThemedStyles } from '../ui/theme';

interface Props {
  titleKey: TextKey;
  children?: ReactNode;
}

export function TitledScreen({ titleKey, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.screen}>
      <AppHeader title={t(titleKey)} />
      {children}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
  });
