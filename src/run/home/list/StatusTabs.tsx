import { Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { StatusTab } from '../types';

const TABS: readonly StatusTab[] = ['pending', 'completed', 'skipped'];

// A browser doesn't shrink a text to fit: it would cut the count off.
const SMALLER_BELOW = 360;

interface Props {
  tab: StatusTab;
  counts: Record<StatusTab, number>;
  onChange: (tab: StatusTab) => void;
}

export function StatusTabs({ tab, counts, onChange }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { width, fontScale } = useWindowDimensions();
  const isNarrow = width < SMALLER_BELOW * fontScale;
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
            <Text
              numberOfLines={1}
              adjustsFontSizeToFit
              minimumFontScale={0.8}
              style={[styles.label, isNarrow && styles.smaller, each === tab && styles.selectedLabel]}
            >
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
    // The cards pass beneath it.
    row: { flexDirection: 'row', gap: 6, paddingHorizontal: Spacing.md, backgroundColor: colors.bgCanvas },
    // The longest label gets the most room.
    touch: { flexGrow: 1, flexShrink: 1, minHeight: 48, justifyContent: 'center' },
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
