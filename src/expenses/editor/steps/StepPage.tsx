import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { OpeningGuard } from '@/app/ui/TapGuard';
import { Spacing } from '@/app/ui/theme';
import { StepTitle } from '@/app/ui/StepTitle';

interface Props {
  title: string;
  hint?: string;
  /** Held at the bottom, above the keyboard. */
  footer?: ReactNode;
  children: ReactNode;
}

/** One question of the editor, which scrolls when it is long. The second tap of a double tap answers nothing. */
export const StepPage = ({ title, hint, footer, children }: Props) => (
  <View style={styles.step}>
    <KeyboardSafeScrollView contentContainerStyle={styles.page}>
      <StepTitle title={title} hint={hint} />
      {children}
      <OpeningGuard />
    </KeyboardSafeScrollView>
    {footer}
  </View>
);

const styles = StyleSheet.create({
  step: { flex: 1 },
  page: { gap: Spacing.md, padding: Spacing.md },
});
