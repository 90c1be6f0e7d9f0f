/*
 * Draws the bar above the mileage log: the day with arrows to either side, buttons for search,
 * adding and more, and a line that counts the trips to check. While searching, a text field with a
 * cancel button takes the place of all this. The component keeps no state: day, search text and
 * mode come in as props, and each press is reported to the parent, which must pass the new values
 * back.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { SearchField } from '@/app/ui/SearchField';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import { formatDay } from './format';

interface Props {
  /** Such as "2025-04-10" */
  day: string;
  /** In the business's zone */
  today: string;
  /**
   * Decides how the date is written.
   */
  country: string;
  /**
   * False leaves the button out instead of disabling it; the same goes for `hasMenu`.
   */
  canAdd: boolean;
  hasMenu: boolean;
  /** How many trips somebody should check */
  needsCount?: number | null;
  /** There may be more than `needsCount`. */
  needsCapped?: boolean;
  searching: boolean;
  /**
   * Held by the parent, so the text doesn't depend on the field staying on the screen.
   */
  searchText: string;
  onSearchText: (text: string) => void;
  /**
   * Gets a step, not a date: -1 for the day before, 1 for the day after. The parent works out the
   * new day.
   */
  onShiftDay: (days: -1 | 1) => void;
  onOpenCalendar: () => void;
  /**
   * True from the search button, false from cancel.
   */
  onSearch: (on: boolean) => void;
  onAdd: () => void;
  onMenu: () => void;
  onNeeds: () => void;
}

/** Moves from day to day, and opens the log's other parts. */
export function MileageDayBar(props: Props) {
  // `needsCount` hides its line when it is missing, null or 0. With 12 and `needsCapped` the line
  // shows "12+", while the plural form is chosen by the plain 12.
  const { day, today, country, needsCount } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);

  // This early return has to stay below the hooks, as React needs the same hooks to run at each
  // render, searching or not.
  if (props.searching) {
    return (
      <View style={styles.search}>
        <View style={styles.searchField}>
          <SearchField
            autoFocus
            label={t('mileage.searchPlaceholder')}
            clearLabel={t('invoices.clearSearch')}
            value={props.searchText}
            onChange={props.onSearchText}
          />
        </View>
        <LinkButton label={t('common.cancel')} onPress={() => props.onSearch(false)} />
      </View>
    );
  }

  // Comparing the strings works because year, month and day come in that order with leading zeros:
  // "2025-04-09" sorts before "2025-04-10". From today on, the forward button is disabled and made
  // invisible but keeps its place, so the date doesn't shift when the user gets there.
  const isLatest = day >= today;
  const date = formatDay(day, country);
  // Also goes into the button's spoken label, since `aria-label` replaces the text inside and the
  // date would otherwise not be read out.
  const shownDay = isLatest ? t('mileage.todayLabel', { date }) : date;
  return (
    <>
      <View style={styles.bar}>
        <View style={styles.group}>
          <IconButton
            icon="chevron-back"
            size={24}
            label={t('mileage.prevDay')}
            onPress={() => props.onShiftDay(-1)}
          />
          <Pressable
            role="button"
            aria-label={`${shownDay}, ${t('mileage.pickDay')}`}
            onPress={props.onOpenCalendar}
            style={({ pressed }) => [styles.day, pressed && styles.pressed]}
          >
            <Text numberOfLines={1} style={styles.date}>
              {shownDay}
            </Text>
          </Pressable>
          <IconButton
            icon="chevron-forward"
            size={24}
            label={t('mileage.nextDay')}
            disabled={isLatest}
            onPress={() => props.onShiftDay(1)}
            style={isLatest && styles.unseen}
          />
        </View>
        <View style={[styles.group, styles.actions]}>
          <IconButton icon="search" label={t('common.search')} onPress={() => props.onSearch(true)} />
          {props.canAdd ? (
            <IconButton icon="add" size={26} label={t('mileage.addTrip')} onPress={props.onAdd} />
          ) : null}
          {props.hasMenu ? (
            <IconButton icon="ellipsis-horizontal" label={t('mileage.moreMenu')} onPress={props.onMenu} />
          ) : null}
        </View>
      </View>
      {needsCount ? (
        <Pressable
          role="button"
          onPress={props.onNeeds}
          style={({ pressed }) => [styles.needs, pressed && styles.pressed]}
        >
          <Text style={styles.count}>{`${needsCount}${props.needsCapped ? '+' : ''}`}</Text>
          <Text style={styles.needsText}>{tPlural('mileage.toCheck', needsCount)}</Text>
          <Icon name="chevron-forward" size={20} color={styles.needsText.color} />
        </Pressable>
      ) : null}
    </>
  );
}

/**
 * The arrow in the line of trips to check takes its colour from `needsText`, so that style must
 * keep its `color`. The count's radius of 14 is half its least width of 28, which gives short
 * numbers a round badge that grows sideways for longer ones.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    search: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingTop: Spacing.sm,
      paddingRight: Spacing.sm,
      backgroundColor: colors.bgCard,
    },
    searchField: { flex: 1 },
    // The actions take a line of their own where the date leaves them no room.
    bar: { flexDirection: 'row', flexWrap: 'wrap', backgroundColor: colors.bgCard },
    group: { flexDirection: 'row', alignItems: 'center' },
    actions: { flexGrow: 1, justifyContent: 'flex-end' },
    day: { minHeight: 48, justifyContent: 'center' },
    date: { ...boldText(15), textTransform: 'uppercase', color: colors.textPrimary },
    unseen: { opacity: 0 },
    pressed: { opacity: 0.5 },
    needs: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      backgroundColor: colors.warningBg,
    },
    count: {
      ...boldText(14),
      minWidth: 28,
      paddingVertical: 5,
      paddingHorizontal: Spacing.xs,
      borderRadius: 14,
      overflow: 'hidden',
      textAlign: 'center',
      color: colors.white,
      backgroundColor: colors.warningText,
    },
    needsText: { ...textStyles(colors).label, flex: 1, color: colors.warningText },
  });
