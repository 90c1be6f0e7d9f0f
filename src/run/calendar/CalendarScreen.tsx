/*
 * Draws the calendar screen from the one object that useCalendar returns. The rows, the crew chips
 * and the month or week read from it and call back into it, so the screen keeps no calendar state
 * of its own. An open job fills the edit modal, whose update refreshes the week's data, and a
 * notice mounts the client notification for its day and job.
 */
import { useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import { Colors } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { EditJobModal } from '@/jobs/editor/EditJobModal';
import { NotifyClientsModal } from '@/messaging/notify/wizard/NotifyClientsModal';
import { CrewChips } from './ui/CrewChips';
import { MonthAgenda } from './ui/MonthAgenda';
import { MoveBanner } from './ui/MoveBanner';
import { RangeRow } from './ui/RangeRow';
import { LoadStatusRow } from './ui/LoadStatusRow';
import { ViewRow } from './ui/ViewRow';
import { WeekStrip } from './ui/WeekStrip';
import { type Calendar, useCalendar } from './useCalendar';

/** The business's visits by week or month. A long press starts to move a visit. */
export function CalendarScreen() {
  useLanguage();
  const calendar = useCalendar();
  const { week, movingJob, openJob, notice } = calendar;
  return (
    <View style={styles.screen}>
      <AppHeader title={t('calendar.title')} />
      <RangeRow calendar={calendar} />
      <ViewRow calendar={calendar} />
      {calendar.hasCrew ? <CrewChips chosen={calendar.crewFilter} onChoose={calendar.filterBy} /> : null}
      <LoadStatusRow week={week} />
      {movingJob ? <MoveBanner name={movingJob.clientName} onCancel={calendar.cancelMove} /> : null}
      <Days calendar={calendar} />
      <EditJobModal visible={!!openJob} job={openJob} onClose={calendar.closeJob} onUpdate={week.refresh} />
      {notice ? (
        <NotifyClientsModal
          visible
          isReschedule
          targetDate={notice.day}
          targetJobId={notice.jobId}
          onClose={calendar.closeNotice}
        />
      ) : null}
    </View>
  );
}

function Days({ calendar }: { calendar: Calendar }) {
  const { view, density, week } = calendar;
  // The density is the number of columns that share the window's width: 390 at a density of 7
  // gives 55. Rounding down keeps them from being wider together than the window.
  const columnWidth = Math.floor(useWindowDimensions().width / density);
  // Stays 0 until the first layout is measured. The week strip waits for a real height to give its
  // columns; the month needs none.
  const [height, setHeight] = useState(0);
  // The strip's key holds the data's window and the column width, so a change of either mounts a
  // new strip without the old one's state.
  return (
    <View style={styles.days} onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}>
      {view === 'month' ? <MonthAgenda calendar={calendar} /> : null}
      {view === 'week' && height > 0 ? (
        <WeekStrip
          key={`${week.windowStart} ${week.windowEnd} ${columnWidth}`}
          calendar={calendar}
          columnWidth={columnWidth}
          columnHeight={height}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: Colors.bgCard },
  days: { flex: 1, overflow: 'hidden' },
});
