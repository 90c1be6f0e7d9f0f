/*
 * Shows a finished message under a title, as selectable text on a tinted, rounded background.
 */
import { StyleSheet, Text } from 'react-native';
import { Section } from '@/app/ui/Section';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

export function Preview({ title, text }: { title: string; text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Section title={title}>
      <Text selectable style={styles.text}>
        {text}
      </Text>
    </Section>
  );
}

/**
 * `overflow: 'hidden'` makes the background follow the rounded corners, which a `Text` on iOS
 * doesn't do by itself.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    text: {
      ...textStyles(colors).body,
      padding: Spacing.md,
      borderRadius: Radius.md,
      overflow: 'hidden',
      backgroundColor: colors.bgSecondary,
    },
  });
