/*
 * Draws one round icon button for a way to contact a client, or a wider one with its label where
 * the contact detail is missing. `look` decides tone, shape and whether the label is visible, and
 * `onPress` whether the button works at all.
 */
import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, useTheme } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';

interface Props {
  icon: IconName;
  /**
   * Always read out by screen readers, even when it isn't shown.
   */
  label: string;
  /** "missing" also shows the label, such as "Add phone". */
  look?: 'missing' | 'dimmed';
  /** Without it the button is disabled. */
  onPress?: () => void;
}

export function ContactButton({ icon, label, look, onPress }: Props) {
  // "dimmed" changes only the opacity: such a button keeps the primary tone and can still be
  // pressed if it has `onPress`.
  const isMissing = look === 'missing';
  const { color, backgroundColor } = toneColors(useTheme(), isMissing ? 'warning' : 'primary');
  return (
    <Pressable
      role="button"
      aria-label={label}
      disabled={!onPress}
      onPress={() => onPress?.()}
      style={({ pressed }) => [
        styles.button,
        isMissing && styles.missing,
        { backgroundColor },
        (pressed || look === 'dimmed') && styles.dimmed,
      ]}
    >
      <Icon name={icon} size={22} color={color} />
      {isMissing ? <Text style={[styles.label, { color }]}>{label}</Text> : null}
    </Pressable>
  );
}

/**
 * A radius of 26 is half of 52, which makes the plain button a circle. `missing` comes after
 * `button` in the style list, so its smaller radius wins.
 */
const styles = StyleSheet.create({
  button: { minWidth: 52, minHeight: 52, alignItems: 'center', justifyContent: 'center', borderRadius: 26 },
  missing: {
    flexBasis: 56,
    flexGrow: 1,
    maxWidth: 88,
    alignSelf: 'stretch',
    gap: 2,
    paddingVertical: Spacing.sm,
    paddingHorizontal: 2,
    borderRadius: Radius.md,
  },
  label: { ...boldText(12), textAlign: 'center' },
  dimmed: { opacity: 0.5 },
});
