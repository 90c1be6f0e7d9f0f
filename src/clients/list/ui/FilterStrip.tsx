/*
 * Draws the client filters as a row of pills that scrolls sideways, with an optional action at its
 * end. The selected filter belongs to the parent: a press only reports the filter, and the pill
 * changes colour when `selected` comes back changed. The seasonal pill also carries a badge, whose
 * count comes from `useNeedsYou` and not from the props.
 */
import { Animated, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useNeedsYou } from '@/app/attention/needsYou';
import { chosenState } from '@/app/ui/chosenState';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';
import { useWiggle } from '@/app/ui/useWiggle';
import { t, type TextKey } from '@/i18n/messages';
import type { ClientFilter } from '../../clientLists';

/** Label, and colour when selected. */
const PILLS: Record<ClientFilter, [labelKey: TextKey, tone?: Tone]> = {
  all: ['phase5.filterAll'],
  seasonal: ['phase5.filterSeasonal', 'warning'],
  owing: ['phase5.filterOwing', 'danger'],
  autopay: ['phase5.filterAutopay', 'success'],
  noEmail: ['phase5.filterNoEmail', 'warning'],
  archived: ['phase5.filterArchived', 'quiet'],
};

interface Props {
  /**
   * Which pills to show, in this order. Each filter may occur only once, because it is also the
   * React key.
   */
  filters: ClientFilter[];
  selected: ClientFilter;
  /**
   * Also called for a press on the pill that is already selected.
   */
  onSelect: (filter: ClientFilter) => void;
  /**
   * If missing, the button after the pills isn't shown.
   */
  onChangeFrequency?: () => void;
}

export function FilterStrip({ filters, selected, onSelect, onChangeFrequency }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.strip}
      contentContainerStyle={styles.pills}
    >
      {filters.map((filter) => {
        const [labelKey, tone] = PILLS[filter];
        // "all" has no tone and takes the text colour as its fill. The fill is applied only to the
        // selected pill; the others keep the grey of `pill`.
        const fill = tone ? toneColors(colors, tone).color : colors.textPrimary;
        const isSelected = filter === selected;
        return (
          <Pressable
            key={filter}
            role="button"
            {...chosenState(isSelected)}
            onPress={() => onSelect(filter)}
            style={styles.touch}
          >
            <View style={[styles.pill, isSelected && { backgroundColor: fill }]}>
              <Text style={[styles.label, isSelected && styles.selected]}>{t(labelKey)}</Text>
              {filter === 'seasonal' ? <SeasonalBadge isSeen={isSelected} /> : null}
            </View>
          </Pressable>
        );
      })}
      {onChangeFrequency ? (
        <LinkButton
          icon="repeat-outline"
          label={t('changeFrequency.menuItem')}
          onPress={onChangeFrequency}
          style={styles.action}
        />
      ) : null}
    </ScrollView>
  );
}

/** How many agreements need attention. */
function SeasonalBadge({ isSeen }: { isSeen: boolean }) {
  // The hooks come before the early return, because React needs the same hooks in the same order
  // at each render, also when the count goes from 0 to 1.
  const styles = useThemedStyles(makeStyles);
  const { seasonal } = useNeedsYou().counts;
  // The badge wiggles to draw the eye, and stops once the seasonal filter is selected. The number
  // stays.
  const rotate = useWiggle(seasonal > 0 && !isSeen);
  // No badge at 0. Above that, 99 is still shown as a number, while 100 becomes the "ninety-nine
  // plus" text, which keeps the pill narrow.
  if (seasonal <= 0) return null;
  return (
    <Animated.View style={[styles.badge, { transform: [{ rotate }] }]}>
      <Text style={styles.count}>{seasonal > 99 ? t('phase10.ninetyNinePlus') : seasonal}</Text>
    </Animated.View>
  );
}

/**
 * `strip` must not grow, since a scroll view would otherwise take a share of the free height of
 * the screen. `touch` is 48 high around a pill of at least 40, so a press just above or below the
 * pill still counts.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    strip: { flexGrow: 0, flexShrink: 0 },
    pills: { alignItems: 'center', gap: Spacing.sm, paddingHorizontal: Spacing.md, paddingVertical: 6 },
    touch: { minHeight: 48, justifyContent: 'center' },
    pill: {
      minWidth: 48,
      minHeight: 40,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 6,
      paddingHorizontal: 14,
      borderRadius: 20,
      backgroundColor: colors.bgSecondary,
    },
    label: { ...boldText(15), paddingTop: 2, color: colors.textPrimary },
    selected: { color: colors.bgCard },
    action: { marginLeft: Spacing.xs },
    badge: { minWidth: 20, paddingHorizontal: 5, borderRadius: 10, backgroundColor: colors.danger },
    count: { fontSize: 12, lineHeight: 20, fontWeight: '700', textAlign: 'center', color: colors.white },
  });
