/*
 * Loads the reminder settings whenever the screen gains focus and shows them as one of several
 * states: loading, failed, off, blocked, nobody to remind, or a list of days. A single `reminders`
 * value holds both the named states and the list, so the checks before the last return must rule
 * out every name before the days are joined and mapped. Loading and turning off both write that
 * value, and the `loads` counter decides whether a load may still do so.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { confirmDialog } from '@/core/dialogs';
import { LinkButton } from '@/app/ui/LinkButton';
import { RetryRow } from '@/app/ui/RetryRow';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { getCachedBusinessId } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';
import { turnOffBusinessInvoiceReminders } from '@/invoicing/reminders';
import { checkCanRemindAnybody, fetchReminders, type Reminders } from '@/app/firstRun/setupData';

/** Tells when clients will be reminded of unpaid invoices. */
export function FirstJobReminderControls({ onChangeTiming }: { onChangeTiming: () => void }) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const [reminders, setReminders] = useState<Reminders | 'nobody'>('loading');
  const [isBusy, setIsBusy] = useState(false);
  // A ref and not state, since a change must be visible at once to loads already running and needs
  // no render.
  const loads = useRef(0);

  const load = useCallback(async () => {
    const turn = ++loads.current;
    setReminders('loading');
    const businessId = getCachedBusinessId();
    // Only a list of days is replaced by 'nobody'. Other results, such as 'off' or 'blocked', pass
    // through even if no client can be reminded. If either request fails, the whole load counts as
    // failed.
    const loaded = await Promise.all([fetchReminders(businessId), checkCanRemindAnybody(businessId)]).then(
      ([days, canRemind]) => (canRemind || !Array.isArray(days) ? days : ('nobody' as const)),
      () => 'failed' as const,
    );
    // Only the latest load may write. If a second load starts while the first is running, the
    // counter is 2, so the first, with turn 1, is dropped even if it finishes last.
    if (turn === loads.current) setReminders(loaded);
  }, []);
  // Runs again on each return to the screen, so timing changed in the settings shows up here.
  // `void` matters, because the effect may return only a cleanup function, not a promise. `load`
  // keeps its identity, so renders alone don't start another load.
  useFocusEffect(useCallback(() => void load(), [load]));

  async function turnOff(): Promise<void> {
    const businessId = getCachedBusinessId();
    if (!businessId || isBusy) return;
    const isSure = await confirmDialog({
      title: t('invoiceWizard.turnRemindersOff'),
      message: t('invoiceWizard.turnRemindersOffConfirm'),
      confirmText: t('invoiceWizard.turnRemindersOff'),
      cancelText: t('common.cancel'),
    });
    // Cancelling leaves the state as it was, with the days still shown.
    if (!isSure) return;
    setIsBusy(true);
    const outcome = await turnOffBusinessInvoiceReminders(businessId).then(
      () => 'off' as const,
      () => 'failed' as const,
    );
    loads.current += 1; // a running load may return older settings
    // A failure replaces the days with the retry row, whose button loads the settings again and
    // doesn't repeat turning them off.
    setReminders(outcome);
    setIsBusy(false);
  }

  const changeTiming = (
    <LinkButton label={t('invoiceWizard.changeReminderTiming')} onPress={onChangeTiming} />
  );
  if (reminders === 'loading') {
    return <ActivityIndicator aria-label={t('common.loading')} style={styles.loading} />;
  }
  // No client can be reminded, so the days of the reminders aren't shown.
  if (reminders === 'nobody') return changeTiming;
  if (reminders === 'failed') return <RetryRow message={t('common.connectionRetry')} onRetry={load} />;
  if (reminders === 'off') {
    return (
      <View>
        <Text style={styles.text}>{t('phase9.reminderOff')}</Text>
        {changeTiming}
      </View>
    );
  }
  if (reminders === 'blocked') {
    return (
      <View>
        <Text style={styles.text}>{t('howToPay.remindersStartLater')}</Text>
        <LinkButton label={t('howToPay.addHowClientsPay')} onPress={onChangeTiming} />
      </View>
    );
  }
  // Only the list of days is left here. For 3, 7 and 10 the first line names all three days, and a
  // line for each follows with its urgency.
  return (
    <View>
      <Text style={styles.text}>{t('phase9.reminderTiming', { days: reminders.join(', ') })}</Text>
      {reminders.map((day, place) => (
        <Text key={day} style={styles.text}>
          {t('invoiceWizard.reminderDay', { day })}: {t(urgency(place, reminders.length))}
        </Text>
      ))}
      <View style={styles.links}>
        {changeTiming}
        <LinkButton label={t('invoiceWizard.turnRemindersOff')} disabled={isBusy} onPress={turnOff} />
      </View>
    </View>
  );
}

/** What a reminder will probably say. The server decides by the due date. */
function urgency(place: number, count: number): TextKey {
  // With days 3, 7 and 10, place 0 is "active", place 2 is "overdue" and place 1 falls through to
  // "due". Two days give "active" and "overdue"; a single day skips both checks and is "due".
  if (count > 1 && place === 0) return 'invoiceWizard.reminderActive';
  if (count > 1 && place === count - 1) return 'invoiceWizard.reminderOverdue';
  return 'invoiceWizard.reminderDue';
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    links: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.lg },
    loading: { minHeight: 48 },
  });
