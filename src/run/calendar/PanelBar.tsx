/*
 * Draws the home panel's bar, with mode buttons on the left and a label with a chevron on the
 * right. It stores nothing: the mode and the folding come in as props, and taps go out through two
 * callbacks. A button as large as the bar lies beneath the row, so a tap beside the mode buttons
 * folds or unfolds the panel, while a tap on one of them reports only its mode.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { animateNextLayout } from '@/platform/motion';

/** "calendar" shows the month. */
export type PanelMode = 'map' | 'week' | 'calendar';

export interface PanelBarProps {
  mode: PanelMode;
  expanded: boolean;
  /** Called when a mode's button is tapped. The caller unfolds the panel. */
  onToggle: (mode: PanelMode) => void;
  /** Called when the rest of the bar is tapped. */
  onExpandToggle: () => void;
  /**
   * Adds the week's button. Without it the caller can still set the mode to "week", and the bar is
   * labelled accordingly.
   */
  enableWeek?: boolean;
  /** Icons in place of words, for the map and the month */
  legacyLayout?: boolean;
}

/**
 * `nameKey` names a mode on its button and on the unfolded bar; `foldedKey` is for the folded bar,
 * which says what unfolding would show. The week uses one text for both and has no icon, so its
 * button keeps the word in the legacy layout too.
 */
const MODES: Record<PanelMode, { nameKey: TextKey; foldedKey: TextKey; icon?: IconName }> = {
  map: { nameKey: 'calendar.mapLabel', foldedKey: 'calendar.showMap', icon: 'map-outline' },
  week: { nameKey: 'phase3.week', foldedKey: 'phase3.week' },
  calendar: { nameKey: 'phase3.month', foldedKey: 'calendar.showCalendar', icon: 'calendar-outline' },
};

/** Chooses what the home panel shows, and folds it. */
export function PanelBar({
  mode,
  expanded,
  onToggle,
  onExpandToggle,
  enableWeek,
  legacyLayout,
}: PanelBarProps) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  // Both the visible text and the spoken name of the bar's own button. With the month chosen it
  // reads "Month" when unfolded and "Show calendar" when folded.
  const label = t(MODES[mode][expanded ? 'nameKey' : 'foldedKey']);

  // The animation is prepared first, because it is the caller's change of state that brings about
  // the layout to be animated.
  function fold(): void {
    animateNextLayout();
    onExpandToggle();
  }

  // A plain function, not a component: a component defined in here would be a new type at each
  // drawing, and its buttons would be mounted afresh.
  function button(own: PanelMode) {
    const { nameKey, icon } = MODES[own];
    // Depends on the mode alone, so the button stays marked on a folded bar. Tapping the marked
    // button still calls `onToggle`, which lets the caller unfold the panel.
    const isChosen = own === mode;
    return (
      <Pressable
        role="button"
        aria-label={t(nameKey)}
        {...chosenState(isChosen)}
        onPress={() => onToggle(own)}
        style={styles.mode}
      >
        <View style={[styles.face, isChosen && styles.chosen]}>
          {legacyLayout && icon ? (
            <Icon name={icon} size={20} color={isChosen ? colors.white : colors.textSecondary} />
          ) : (
            <Text style={[styles.word, isChosen && styles.chosenWord]}>{t(nameKey)}</Text>
          )}
        </View>
      </Pressable>
    );
  }

  // The bar's own button lies behind the others: screen readers can't reach a button inside another.
  return (
    <View style={styles.bar}>
      <Pressable
        role="button"
        testID="home-panel-bar"
        aria-label={label}
        aria-expanded={expanded}
        onPress={fold}
        style={StyleSheet.absoluteFill}
      />
      {button('map')}
      {enableWeek && button('week')}
      {button('calendar')}
      <View aria-hidden style={styles.state}>
        <Text numberOfLines={1} style={styles.label}>
          {label}
        </Text>
        <Icon name={expanded ? 'chevron-up' : 'chevron-down'} size={20} color={colors.textSecondary} />
      </View>
    </View>
  );
}

/**
 * `state` takes no pointer events, so a tap on the label or chevron falls through to the button
 * behind; otherwise that part of the bar would be dead. A mode's touch area is at least 48 high,
 * though its visible face may be only 38.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bar: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.xs,
      paddingHorizontal: Spacing.md,
    },
    mode: { minHeight: 48, justifyContent: 'center' },
    face: {
      minWidth: 48,
      minHeight: 38,
      alignItems: 'center',
      justifyContent: 'center',
      paddingHorizontal: 12,
      borderRadius: Radius.sm,
      backgroundColor: colors.bgSecondary,
    },
    chosen: { backgroundColor: colors.black },
    word: { ...boldText(15), color: colors.textPrimary },
    chosenWord: { color: colors.white },
    state: {
      flex: 1,
      flexDirection: 'row',
      alignItems: 'center',
      marginLeft: Spacing.sm,
      pointerEvents: 'none',
    },
    label: { flex: 1, ...boldText(15), color: colors.textSecondary },
  });
