import { Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { hasScheduleConflict } from '@/run/cards/cardStatus';
import type { SlotOption } from '@/scheduling/slotOption';
import { slotTexts } from './slotTexts';

interface Props {
  slot: SlotOption;
  address?: string;
  selected: boolean;
  isSuggested: boolean;
  disabled: boolean;
  onPress: () => void;
  /** Reports the card's offset in its list. */
  onPlaced: (offset: number) => void;
}

/** A place in the day's run, with its time and its warnings. */
export function SlotCard({ slot, address, selected, isSuggested, disabled, onPress, onPlaced }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { heading, badge, window, locked, warnings, placement, travel } = slotTexts(slot, isSuggested);
  const hasConflict = hasScheduleConflict(slot.diagnostics);
  const hasLock = !!(slot.fixed_start_time || slot.beforeAnchor || slot.afterAnchor);
  const spoken = [
    heading,
    window,
    badge,
    ...warnings.map(({ text }) => text),
    placement,
    locked,
    address,
    travel,
  ];

  return (
    <Pressable
      role="button"
      aria-label={spoken.filter(Boolean).join(', ')}
      {...chosenState(selected)}
      disabled={disabled}
      onPress={onPress}
      onLayout={({ nativeEvent }) => onPlaced(nativeEvent.layout.y)}
      style={({ pressed }) => [
        styles.card,
        selected && styles.selected,
        (pressed || disabled) && styles.dimmed,
      ]}
    >
      <Icon
        name={selected ? 'checkmark-circle' : 'ellipse-outline'}
        size={22}
        color={selected ? colors.textPrimary : colors.borderStrong}
      />
      <View style={styles.texts}>
        <View style={styles.top}>
          <View style={styles.name}>
            <Text style={styles.heading}>{heading}</Text>
            {hasLock ? (
              <Icon name="lock-closed" size={15} color={hasConflict ? colors.danger : colors.warningDark} />
            ) : null}
            {hasConflict ? <Icon name="alert-circle" size={17} color={colors.danger} /> : null}
          </View>
          {badge ? (
            <Text style={[styles.badge, placement ? styles.doubtful : styles.good]}>{badge}</Text>
          ) : null}
        </View>
        {address ? (
          <Text numberOfLines={1} style={styles.note}>
            {address}
          </Text>
        ) : null}
        <View style={styles.times}>
          <Text style={styles.window}>{window}</Text>
          {travel ? <Text style={styles.note}>{travel}</Text> : null}
        </View>
        {locked ? <Text style={[styles.note, styles.caution]}>{locked}</Text> : null}
        {warnings.map(({ text, isConflict }, index) => (
          <Text key={index} style={[styles.note, isConflict ? styles.conflict : styles.caution]}>
            {text}
          </Text>
        ))}
        {placement ? <Text style={[styles.note, styles.caution]}>{placement}</Text> : null}
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      flexDirection: 'row',
      gap: 12,
      padding: 13,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
    },
    // The wider border takes its room from the padding, so nothing moves.
    selected: { padding: 12, borderWidth: 2, borderColor: colors.textPrimary },
    dimmed: { opacity: 0.5 },
    texts: { flex: 1, gap: 2 },
    top: {
      minHeight: 24,
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      justifyContent: 'space-between',
      columnGap: Spacing.sm,
    },
    name: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    heading: { flexShrink: 1, ...boldText(17), color: colors.textPrimary },
    badge: {
      ...boldText(13),
      paddingHorizontal: Spacing.sm,
      paddingVertical: 3,
      borderRadius: Radius.sm,
      overflow: 'hidden',
    },
    good: toneColors(colors, 'success'),
    doubtful: toneColors(colors, 'warning'),
    times: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    window: { flex: 1, fontSize: 16, lineHeight: 22, fontWeight: '600', color: colors.textPrimary },
    note: textStyles(colors).hint,
    caution: { color: colors.warningText },
    conflict: { color: colors.danger },
  });
