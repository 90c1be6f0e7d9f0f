import { type ReactNode, useContext } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Icon } from './Icon';
import { InlineError } from './InlineError';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from './theme';

interface Props {
  kind: 'done' | 'working' | 'unsure';
  title?: string;
  text: string;
  error?: string | null;
  /** Buttons, at the bottom. */
  children?: ReactNode;
}

/** A message that is shown instead of a step. */
export function StepMessage({ kind, title, text, error, children }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  return (
    <>
      <ScrollView contentContainerStyle={styles.middle}>
        {kind === 'working' ? <ActivityIndicator size="large" color={colors.textSecondary} /> : null}
        {kind === 'done' ? <Icon name="checkmark-circle" size={72} color={colors.success} /> : null}
        {kind === 'unsure' ? <Icon name="sync-circle" size={72} color={colors.warningDark} /> : null}
        {title ? (
          <Text role="heading" style={styles.title}>
            {title}
          </Text>
        ) : null}
        <Text aria-live="polite" style={styles.text}>
          {text}
        </Text>
      </ScrollView>
      <InlineError variant="banner" message={error} />
      <View style={[styles.buttons, { paddingBottom: Math.max(bottomInset, Spacing.md) }]}>{children}</View>
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    middle: {
      flexGrow: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.md,
      padding: Spacing.lg,
    },
    title: { ...boldText(24), textAlign: 'center', color: colors.textPrimary },
    text: { fontSize: 16, lineHeight: 22, textAlign: 'center', color: colors.textSecondary },
    buttons: { gap: Spacing.sm, padding: Spacing.md },
  });
