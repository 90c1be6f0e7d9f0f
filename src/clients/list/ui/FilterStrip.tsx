import { Animated, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useNeedsYou } from '@/app/attention/needsYou';
import { chosenState } from '@/app/ui/chosenState';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useWiggle } from '@/app/ui/useWiggle';
import { t, type TextKey } from '@/i18n/messages';
import type { ClientFilter } from '../clientLists';

/** With the fill and the text colour of the selected pill. */
const PILLS: Record<ClientFilter, { labelKey: TextKey; fill: keyof ThemePalette; ink?: keyof ThemePalette }> =
  {
    all: { labelKey: 'phase5.filterAll', fill: 'textPrimary' },
    seasonal: { labelKey: 'phase5.filterSeasonal', fill: 'warning', ink: 'black' },
    owing: { labelKey: 'phase5.filterOwing', fill: 'danger' },
    autopay: { labelKey: 'phase5.filterAutopay', fill: 'successStrong' },
    noEmail: { labelKey: 'phase5.filterNoEmail', fill: 'warning', ink: 'black' },
    archived: { labelKey: 'phase5.filterArchived', fill: 'textSecondary' },
  };

interface Props {
  filters: ClientFilter[];
  selected: ClientFilter;
  onSelect: (filter: ClientFilter) => void;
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
        const { labelKey, fill, ink = 'bgCard' } = PILLS[filter];
        const isSelected = filter === selected;
        return (
          <Pressable
            key={filter}
            role="button"
            {...chosenState(isSelected)}
            onPress={() => onSelect(filter)}
            style={styles.touch}
          >
            <View style={[styles.pill, isSelected && { backgroundColor: colors[fill] }]}>
              <Text style={[styles.label, isSelected && { color: colors[ink] }]}>{t(labelKey)}</Text>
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

/** How many agreements wait for the owner. */
function SeasonalBadge({ isSeen }: { isSeen: boolean }) {
  const styles = useThemedStyles(makeStyles);
  const { seasonal } = useNeedsYou().counts;
  const rotate = useWiggle(seasonal > 0 && !isSeen);
  if (seasonal <= 0) return null;
  return (
    <Animated.View style={[styles.badge, { transform: [{ rotate }] }]}>
      <Text style={styles.count}>{seasonal > 99 ? t('phase10.ninetyNinePlus') : seasonal}</Text>
    </Animated.View>
  );
}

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
    action: { marginLeft: Spacing.xs },
    badge: { minWidth: 20, paddingHorizontal: 5, borderRadius: 10, backgroundColor: colors.danger },
    count: { fontSize: 12, lineHeight: 20, fontWeight: '700', textAlign: 'center', color: colors.white },
  });
