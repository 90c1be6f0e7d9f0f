import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  title: string;
  hint?: string;
  /** Held at the bottom, above the keyboard. */
  footer?: ReactNode;
  children: ReactNode;
}

/** One question of the editor, which scrolls when it is long. */
export const StepPage = ({ title, hint, footer, children }: Props) => (
  <View style={fill}>
    <KeyboardSafeScrollView contentContainerStyle={useThemedStyles(makeStyles).page}>
      <StepHeading title={title} hint={hint} />
      {children}
    </KeyboardSafeScrollView>
    {footer}
  </View>
);

export function StepHeading({ title, hint }: Pick<Props, 'title' | 'hint'>) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.heading}>
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      {hint ? <Text style={styles.hint}>{hint}</Text> : null}
    </View>
  );
}

const fill = { flex: 1 };

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { gap: Spacing.md, padding: Spacing.md },
    heading: { gap: Spacing.xs },
    title: { ...boldText(24), color: colors.textPrimary },
    hint: textStyles(colors).hint,
  });
