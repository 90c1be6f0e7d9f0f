import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from './chosenState';
import { Icon, type IconName } from './Icon';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from './theme';
import { type Tone, toneColors } from './tones';

interface Props {
  label: string;
  icon?: IconName;
  selected?: boolean;
  /** Its colours while it isn't selected. */
  tone?: Tone;
  disabled?: boolean;
  /** Stands in a radio group. */
  isRadio?: boolean;
  /** The chips fill their row, and four fit side by side. */
  fills?: boolean;
  onPress: () => void;
  testID?: string;
}

/** One of a few choices that lie side by side. */
export function Chip(props: Props) {
  const { label, icon, selected = false, tone, disabled, isRadio, fills, onPress, testID } = props;
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { color, backgroundColor } = tone ? toneColors(colors, tone) : styles.plain;
  return (
    <Pressable
      role={isRadio ? 'radio' : 'button'}
      {...(isRadio ? { 'aria-checked': selected } : chosenState(selected))}
      disabled={disabled}
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [
        styles.chip,
        fills && styles.filling,
        icon && styles.withIcon,
        { backgroundColor },
        selected && styles.selected,
        (pressed || disabled) && styles.dimmed,
      ]}
    >
      {icon ? <Icon name={icon} size={18} color={selected ? styles.selectedLabel.color : color} /> : null}
      <Text style={[styles.label, { color }, selected && styles.selectedLabel]}>{label}</Text>
    </Pressable>
  );
}

/** Chips that don't fit move to the next line. */
export const ChipRow = ({ label, children }: { label?: string; children: ReactNode }) => (
  <View role="group" aria-label={label} style={rowStyles.row}>
    {children}
  </View>
);

const rowStyles = StyleSheet.create({ row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm } });

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    chip: {
      minWidth: 48,
      minHeight: 48,
      maxWidth: '100%',
      alignItems: 'center',
      justifyContent: 'center',
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderRadius: 24,
    },
    filling: { flexGrow: 1, paddingHorizontal: Spacing.sm },
    withIcon: { flexDirection: 'row', gap: Spacing.sm },
    plain: { color: colors.textPrimary, backgroundColor: colors.bgSecondary },
    selected: { backgroundColor: colors.textPrimary },
    dimmed: { opacity: 0.5 },
    label: boldText(15),
    selectedLabel: { color: colors.bgCard },
  });
