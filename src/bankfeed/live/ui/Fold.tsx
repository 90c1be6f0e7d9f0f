/*
 * Draws a button that shows or hides the content below it. The parent owns the state: a press only
 * calls `onToggle`, and nothing moves until `isOpen` changes.
 */
import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  label: string;
  isOpen: boolean;
  onToggle: () => void;
  children: ReactNode;
}

export function Fold({ label, isOpen, onToggle, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Closed children aren't rendered at all, so any state they hold is lost on closing and they
  // mount anew on opening.
  return (
    <>
      <Pressable
        role="button"
        aria-expanded={isOpen}
        onPress={onToggle}
        style={({ pressed }) => [styles.button, pressed && styles.pressed]}
      >
        <Text style={styles.label}>{label}</Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={styles.label.color} />
      </Pressable>
      {isOpen ? children : null}
    </>
  );
}

/**
 * `minHeight` rather than a fixed height lets the button grow with a label that wraps. The label's
 * `flex` pushes the chevron to the far edge.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    pressed: { opacity: 0.5 },
    label: { ...textStyles(colors).label, flex: 1 },
  });
