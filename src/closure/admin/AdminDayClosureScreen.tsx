/*
 * Shows the closure of one date and holds the date itself, which the date bar changes and
 * useAdminClosure loads. The resulting closure object is handed to the list, the billing review
 * and the job editor, so they share one state. While something covers the day, its content is
 * hidden from assistive technology and the footer is removed. The wizard that notifies clients and
 * the job editor stand outside the setup gate and the adjusted insets.
 */
import { useContext, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { useTheme } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getBusinessToday, isIsoDay } from '@/core/businessDay';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { EditJobModal } from '@/jobs/editor/EditJobModal';
import { FooterBar } from '@/app/ui/FooterBar';
import { NotifyClientsModal } from '@/messaging/notify/wizard/NotifyClientsModal';
import { SetupGate } from '../review/SetupGate';
import { DayList } from './DayList';
import { BillingReview } from './BillingReview';
import { DateBar } from './ui/DateBar';
import { useAdminClosure } from './useAdminClosure';

/**
 * Asks only for the parts of the navigation props that the screen uses, so the end-of-day sheet
 * can supply them without being a navigator's screen.
 */
export interface DayClosureProps {
  /** Whether the end-of-day sheet shows this screen */
  isInSheet?: boolean;
  navigation: Pick<ScreenProps<'AdminDayClosure'>['navigation'], 'goBack' | 'navigate'>;
  route: Pick<ScreenProps<'AdminDayClosure'>['route'], 'params'>;
}

/** The review of one date: the work, the crew's shifts, and what is still to be billed or paid. */
export function AdminDayClosureScreen({ navigation, route, isInSheet }: DayClosureProps) {
  useLanguage();
  const { bgCanvas } = useTheme();
  const insets = useContext(SafeAreaInsetsContext);
  // Runs once, on the first render: a date in the route that isn't a valid day, or none at all,
  // gives the business's today. Later changes come from the date bar alone, not from new route
  // params.
  const [date, setDate] = useState(() => {
    const wanted = route.params?.date;
    return isIsoDay(wanted) ? wanted : getBusinessToday();
  });
  // Serves as both the wizard's date and its switch: null means closed.
  const [notifyDate, setNotifyDate] = useState<string | null>(null);
  const closure = useAdminClosure(date, navigation);
  const { day, actions, isCovered } = closure;
  // Keeps the footer's button busy while the review is being opened, which may take a moment.
  const [isOpening, whileOpening] = useBusy();
  // After a change of date, the jobs in memory still belong to the previous one until loading
  // ends. Counting them only when the dates match keeps the button from offering, say, Monday's 2
  // jobs under Tuesday. A count of 0 hides the footer.
  const toBill = day.loadedDate === date ? day.uninvoicedJobs.length : 0;
  return (
    <View style={[styles.screen, { backgroundColor: bgCanvas }]}>
      {/* In the sheet, this part begins below the status bar. The modals after it cover the whole screen. */}
      <SafeAreaInsetsContext value={insets && isInSheet ? { ...insets, top: 0 } : insets}>
        <SetupGate gate={closure.gate}>
          <View aria-hidden={isCovered} style={styles.screen}>
            <AppHeader
              showBack
              isInSheet={isInSheet}
              title={t('dayClosure.title')}
              onBack={() => navigation.goBack()}
            />
            <InlineError variant="banner" message={actions.notice} />
            <DateBar date={date} onChange={setDate} />
            <DayList closure={closure} date={date} onNotify={setNotifyDate} />
            {toBill && !isCovered ? (
              <FooterBar>
                <Button
                  label={t('dayClosure.invoiceSendAll', { count: toBill })}
                  busy={isOpening}
                  onPress={() => void whileOpening(actions.handleOpenBulkReview)}
                />
              </FooterBar>
            ) : null}
          </View>
          <BillingReview closure={closure} />
        </SetupGate>
      </SafeAreaInsetsContext>
      <NotifyClientsModal
        visible={!!notifyDate}
        targetDate={notifyDate ?? undefined}
        onClose={() => setNotifyDate(null)}
      />
      <EditJobModal {...closure.review.editor} />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
