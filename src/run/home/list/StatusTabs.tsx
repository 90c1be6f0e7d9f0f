import { Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { StatusTab } from '../types';

const TABS: readonly StatusTab[] = ['pending', 'completed', 'skipped'];

/** On narrower phones, the tabs fit side by side only in smaller letters. */
const SMALLER_BELOW = 360;

interface Props {
  tab: StatusTab;
  counts: Record<StatusTab, number>;
  onChange: (tab: StatusTab) => void;
}

export function StatusTabs({ tab, counts, onChange }: Props) {
  const styles = useThemedStyles(makeStyles);
  const isNarrow = useWindowDimensions().width < SMALLER_BELOW;
  return (
    <View role="tablist" style={styles.row}>
      {TABS.map((each) => (
        <Pressable
          key={each}
          role="tab"
          aria-selected={each === tab}
          onPress={() => onChange(each)}
          style={styles.touch}
        >
          <View style={[styles.pill, each === tab && styles.selected]}>
            <Text style={[styles.label, isNarrow && styles.smaller, each === tab && styles.selectedLabel]}>
              {`${t(`term.${each}`)} (${counts[each]})`}
            </Text>
          </View>
        </Pressable>
      ))}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      flexWrap: 'wrap', // large text needs two lines
      columnGap: 6,
      paddingHorizontal: Spacing.md,
      backgroundColor: colors.bgCanvas, // the cards pass beneath it
    },
    // The longest label gets the most room.
    touch: { flexGrow: 1, minHeight: 48, justifyContent: 'center' },
    pill: {
      minHeight: 38,
      justifyContent: 'center',
      paddingHorizontal: Spacing.xs,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    selected: { backgroundColor: colors.textPrimary },
    label: { ...boldText(15), textAlign: 'center', color: colors.textPrimary },
    smaller: boldText(13),
    selectedLabel: { color: colors.bgCard },
  });
