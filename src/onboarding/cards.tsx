import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { isUsBankFeedBusiness } from '@/app/capabilities';
import { Button } from '@/app/ui/Button';
import { confirmDialog } from '@/app/ui/dialogs/service';
import { LinkButton } from '@/app/ui/LinkButton';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { getClient, getRegion } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { getCachedBusinessId, getCachedUserId, isAdmin, isOffice } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { dataOf } from '@/core/net';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { turnOffBusinessInvoiceReminders } from '@/invoicing/reminders';
import { getInvoicingCapability } from '@/payments/capability';
import { storage } from '@/platform/storage';
import { firstRunKey, saveFirstRunValue } from './firstRun';
import { FirstRunCard } from './ui/FirstRunCard';

type Profile = Database['public']['Tables']['profiles']['Row'];

const STANDARD_DAYS = [3, 7, 10];

/** After how many days clients are reminded of an unpaid invoice. */
export function effectiveReminderDays(
  profile: Pick<Profile, 'reminder_cadence' | 'reminder_schedule_days'>,
): number[] {
  const { reminder_cadence: cadence, reminder_schedule_days: chosen } = profile;
  if (cadence === 'gentle') return [7];
  if (cadence !== 'advanced' || !Array.isArray(chosen)) return STANDARD_DAYS;
  const days = chosen.filter((day) => Number.isInteger(day) && Number(day) >= 1 && Number(day) <= 90);
  const first = [...new Set(days.map(Number))].sort((a, b) => a - b).slice(0, 5);
  return first.length ? first : STANDARD_DAYS;
}

/** The days on which clients are reminded, or why they aren't. */
type Reminders = 'loading' | 'failed' | 'off' | 'blocked' | number[];

async function fetchReminders(businessId: string | null): Promise<Reminders> {
  if (!businessId) return 'failed';
  const profile = await dataOf(getClient().from('profiles').select('*').eq('id', businessId).single(), 8000);
  if (profile.reminder_enabled !== true) return 'off';
  return getInvoicingCapability(profile).capable ? effectiveReminderDays(profile) : 'blocked';
}

/** Tells when clients will be reminded of unpaid invoices. */
export function FirstJobReminderControls({ onChangeTiming }: { onChangeTiming: () => void }) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const [reminders, setReminders] = useState<Reminders>('loading');
  const [isBusy, setIsBusy] = useState(false);
  const loads = useRef(0);

  const load = useCallback(async () => {
    const turn = ++loads.current;
    setReminders('loading');
    const loaded = await fetchReminders(getCachedBusinessId()).catch(() => 'failed' as const);
    if (turn === loads.current) setReminders(loaded);
  }, []);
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
    if (!isSure) return;
    setIsBusy(true);
    const outcome = await turnOffBusinessInvoiceReminders(businessId).then(
      () => 'off' as const,
      () => 'failed' as const,
    );
    loads.current += 1; // what is being read may be older
    setReminders(outcome);
    setIsBusy(false);
  }

  const changeTiming = (
    <LinkButton label={t('invoiceWizard.changeReminderTiming')} onPress={onChangeTiming} />
  );
  if (reminders === 'loading') {
    return <ActivityIndicator aria-label={t('common.loading')} style={styles.loading} />;
  }
  if (reminders === 'failed') return <LinkButton label={t('common.retry')} onPress={load} />;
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
  return (
    <View>
      <Text style={styles.text}>{t('phase9.reminderTiming', { days: reminders.join(', ') })}</Text>
      {reminders.map((day, place) => (
        <Text key={day} style={styles.text}>
          {t('invoiceWizard.reminderDay', { day })}: {t(`invoiceWizard.${urgency(place, reminders.length)}`)}
        </Text>
      ))}
      <View style={styles.links}>
        {changeTiming}
        <LinkButton label={t('invoiceWizard.turnRemindersOff')} disabled={isBusy} onPress={turnOff} />
      </View>
    </View>
  );
}

/** How a reminder speaks of the invoice: the first softly, the last in earnest. */
function urgency(place: number, count: number): string {
  if (count > 1 && place === 0) return 'reminderActive';
  if (count > 1 && place === count - 1) return 'reminderOverdue';
  return 'reminderDue';
}

/** Welcomes who works in the business of somebody else, until they have seen it. */
export function FirstLoginRoleCard({ role }: { role: 'crew' | 'office' }) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const userId = getCachedUserId();
  const key = userId && `tavrel.firstLoginRole.v1.${getRegion()}.${userId}.${role}`;
  const [shownKey, setShownKey] = useState<string | null>(null);

  useEffect(() => {
    if (!key) return;
    let isCurrent = true;
    const show = () => isCurrent && setShownKey(key);
    storage.get(key).then((stored) => stored !== SEEN && show(), show);
    return () => void (isCurrent = false);
  }, [key]);

  function dismiss(): void {
    setShownKey(null);
    if (key) storage.set(key, SEEN).catch(() => setShownKey(key));
  }
  if (!key || shownKey !== key) return null;
  return (
    <FirstRunCard title={t(`phase9.${role}Welcome`)}>
      {[1, 2, 3].map((line) => (
        <Text key={line} style={styles.text}>
          {t(`phase9.${role}Line${line}`)}
        </Text>
      ))}
      <Button label={t('common.gotIt')} onPress={dismiss} />
    </FirstRunCard>
  );
}

const SEEN = 'dismissed';

export const BANK_OFFER_PART = 'bankOffer';

/** Whether bank feeds are for the signed-in member at all. */
export const bankOfferEligible = (): boolean => isAdmin() && !isOffice() && isUsBankFeedBusiness();

/** The offer to try bank feeds on made-up deposits, which a new owner gets once. */
export function useBankFeedOffer(userId?: string | null) {
  const [offeredTo, setOfferedTo] = useState<string | null>(null);

  useEffect(() => {
    if (!userId) return;
    let isCurrent = true;
    storage.get(firstRunKey(userId, BANK_OFFER_PART)).then(
      (stored) => isCurrent && setOfferedTo(stored === 'on' ? userId : null),
      () => {},
    );
    return () => void (isCurrent = false);
  }, [userId]);

  return {
    visible: !!userId && offeredTo === userId && bankOfferEligible(),
    close(action: 'dismiss' | 'open'): void {
      setOfferedTo(null);
      logger.logEvent('first_run_bank_offer', { action });
      if (userId) saveFirstRunValue(userId, BANK_OFFER_PART, 'off').catch(() => {});
    },
  };
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    links: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.lg },
    loading: { minHeight: 48 },
  });
