/*
 * Lays out an editor step's children in a keyboard-safe scroll view, with one shared padding and
 * an even gap between them.
 */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { Spacing } from '@/app/ui/theme';

export const StepBody = ({ children }: { children: ReactNode }) => (
  <KeyboardSafeScrollView contentContainerStyle={styles.body}>{children}</KeyboardSafeScrollView>
);

const styles = StyleSheet.create({ body: { gap: Spacing.lg, padding: Spacing.md } });
