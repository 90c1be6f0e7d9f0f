/*
 * Puts the bar of the home panel above at most one body: the map, the week or the month. The mode
 * and the folding belong to the caller; the bar's taps ask for a change, and new props bring it. A
 * tapped day goes to the caller as well, while a turn of the month goes to the hook that loads the
 * month's marks.
 */
import { StyleSheet, Text, View } from 'react-native';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { boldText, Colors, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { type JobMapProps, JobMapView } from '@/run/map/JobMapView';
import type { PersonFilter } from '@/scheduling/runLead';
import { HomeWeekPanel, type HomeWeekProps } from './HomeWeekPanel';
import { useMonthMarks } from './monthMarks';
import { PanelBar, type PanelBarProps } from './PanelBar';

/**
 * The map's height and numbering are left out because the panel derives both from `crewOverview`.
 */
interface Props extends PanelBarProps, Omit<JobMapProps, 'height' | 'numbered'> {
  selectedDate: string;
  onDateSelect: (day: string) => void;
  crewFilter?: PersonFilter;
  /** Changes whenever the jobs were loaded again */
  refreshKey?: unknown;
  onWeekJobPress?: HomeWeekProps['onJobPress'];
  /** The map shows several runs at once. */
  crewOverview?: boolean;
}

const MAP_HEIGHT = 332;
/**
 * Serves as the caption's line height and is taken off the map's: 332 - 32 leaves 300. The map's
 * part of the panel is thus equally tall with and without a one-line caption.
 */
const CAPTION_HEIGHT = 32;
/**
 * Also the least height of the month, so that it is no shorter than the week's columns.
 */
const WEEK_HEIGHT = 268;

/** The folding panel above the day's run: its map, its week or its month. */
export function MapCalendarToggle(props: Props) {
  const {
    mode,
    expanded,
    selectedDate,
    onDateSelect,
    crewFilter,
    refreshKey,
    onWeekJobPress = () => {},
    crewOverview,
  } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  // False while folded, otherwise the mode, so each comparison below checks both. Folding unmounts
  // the body and whatever state it holds.
  const shown = expanded && mode;
  // Hooks can't be called conditionally, so this one runs in any mode and is told whether the
  // month is on view. While it isn't, no month is requested.
  const { marks, turnTo } = useMonthMarks(shown === 'calendar', props);

  return (
    <View style={styles.panel}>
      <PanelBar {...props} />
      {shown === 'map' && (
        <View style={styles.map}>
          {crewOverview && <Text style={styles.caption}>{t('runHeader.mapCrewOverview')}</Text>}
          <JobMapView
            {...props}
            numbered={!crewOverview}
            height={MAP_HEIGHT - (crewOverview ? CAPTION_HEIGHT : 0)}
          />
        </View>
      )}
      {shown === 'week' && (
        <HomeWeekPanel
          selectedDate={selectedDate}
          onDateSelect={onDateSelect}
          onJobPress={onWeekJobPress}
          crewFilter={crewFilter}
          refreshKey={refreshKey}
          height={WEEK_HEIGHT}
        />
      )}
      {shown === 'calendar' && (
        <View style={styles.month}>
          <MonthCalendar
            compact
            selected={selectedDate}
            marks={marks}
            onSelect={onDateSelect}
            onMonthChange={turnTo}
          />
        </View>
      )}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: { backgroundColor: colors.bgCard },
    map: { paddingHorizontal: Spacing.md, paddingTop: Spacing.xs, paddingBottom: 12 },
    caption: { ...boldText(14), lineHeight: CAPTION_HEIGHT, color: colors.textSecondary },
    month: { minHeight: WEEK_HEIGHT, paddingHorizontal: Spacing.sm, backgroundColor: Colors.white },
  });
