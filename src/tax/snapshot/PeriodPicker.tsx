/*
 * Shows the chosen reporting period in a row that unfolds the list of all periods below it.
 * Whether the list is open is kept here, but the chosen period belongs to the parent: a tap only
 * reports it, and the row changes once the parent passes the new `selected` back.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { SNAPSHOT_PERIODS, type SnapshotPeriod } from './snapshotPeriods';

interface Props {
  selected: SnapshotPeriod;
  /**
   * Names the closed row as well as each choice, so both read the same.
   */
  labelOf: (period: SnapshotPeriod) => string;
  onSelect: (period: SnapshotPeriod) => void;
}

export function PeriodPicker({ selected, labelOf, onSelect }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <View style={styles.picker}>
      <Pressable role="button" aria-expanded={isOpen} onPress={() => setIsOpen(!isOpen)} style={styles.row}>
        <View style={styles.words}>
          <Text style={styles.caption}>{t('tax.reportingPeriod')}</Text>
          <Text style={styles.label}>{labelOf(selected)}</Text>
        </View>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={styles.label.color} />
      </Pressable>
      {isOpen
        ? SNAPSHOT_PERIODS.map((period) => (
            <Pressable
              key={period}
              role="radio"
              aria-checked={period === selected}
              onPress={() => {
                // Also called when the period that is already selected is tapped, so the parent
                // must cope with a repeated value.
                onSelect(period);
                setIsOpen(false);
              }}
              style={styles.row}
            >
              <Text style={[styles.words, styles.choice]}>{labelOf(period)}</Text>
              {period === selected ? <Icon name="checkmark" size={20} color={styles.label.color} /> : null}
            </Pressable>
          ))
        : null}
    </View>
  );
}

/**
 * `row` serves the header and the choices, which keeps them equally tall and aligned. `words`
 * takes the free width and so pushes the chevron or checkmark to the edge.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    picker: { borderWidth: 1, borderColor: colors.border, borderRadius: Radius.md },
    row: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
    },
    words: { flex: 1 },
    caption: textStyles(colors).hint,
    label: textStyles(colors).label,
    choice: textStyles(colors).body,
  });
