import type { ReactNode } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, Text } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  /** Without an icon, a spinner shows. */
  icon?: { name: IconName; color: string };
  title: string;
  text?: string | null;
  children?: ReactNode;
}

/** Fills the sheet with a single message. */
export function Message({ icon, title, text, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <ScrollView contentContainerStyle={styles.page}>
      {icon ? <Icon size={64} {...icon} /> : <ActivityIndicator size="large" color={styles.text.color} />}
      <Text role="heading" aria-live="polite" style={styles.title}>
        {title}
      </Text>
      {text ? <Text style={styles.text}>{text}</Text> : null}
      {children}
    </ScrollView>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: {
      flexGrow: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.md,
      padding: Spacing.lg,
    },
    title: { ...textStyles(colors).heading, textAlign: 'center' },
    text: { ...textStyles(colors).quiet, textAlign: 'center' },
  });
