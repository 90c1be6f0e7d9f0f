/*
 * Loads the reminder days for an invoice and shows them once per business, with buttons to change
 * the timing or turn reminders off. The loader checks a flag in the phone's storage before it asks
 * the backend, and sets the flag once there is something to show. While the business can't be
 * paid, a card that leads to the settings takes the place of the days. Turning reminders off
 * applies to the whole business, and leaves a short line where the card was.
 */
import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { useTextStyles } from '@/app/ui/textStyles';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { confirmDialog, toastSuccess } from '@/core/dialogs';
import { getCachedBusinessId, isOwner } from '@/core/identity';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { turnOffBusinessInvoiceReminders } from '../../reminders';
import { fetchRemindersIfFirst } from './doneData';
import { inPrompt, Prompt } from './Prompt';

interface Props {
  invoiceId: string;
  onSettings: () => void;
  onError: (text: string) => void;
}

/** Says that the client will be reminded to pay, and how to change that. Shown for the first invoice with reminders. */
export function ReminderNotice({ invoiceId, onSettings, onError }: Props) {
  const texts = useTextStyles();
  // The invoice has gone out, so a failure is not reported.
  const { data: reminders } = useLoad((isCurrent) => loadIfFirst(invoiceId, isCurrent), [invoiceId]);
  const [isOff, setIsOff] = useState(false);
  const [isBusy, whileBusy] = useBusy();

  // Checks that there is a business and that the user is its owner before asking for confirmation,
  // so nobody confirms something that is then refused. Declining the dialog changes nothing and
  // reports nothing.
  async function turnOffReminders(): Promise<void> {
    const businessId = getCachedBusinessId();
    if (!businessId) return onError(t('quickAdd.noUser'));
    if (!isOwner()) return onError(t('settings.adminOnlyBody'));
    const isMeant = await confirmDialog({
      title: t('invoiceWizard.turnRemindersOff'),
      message: t('invoiceWizard.turnRemindersOffConfirm'),
      confirmText: t('invoiceWizard.turnRemindersOff'),
    });
    if (!isMeant) return;
    try {
      await turnOffBusinessInvoiceReminders(businessId);
      // Set only after the write succeeded. On a failure the card stays, so the button can be
      // pressed again.
      setIsOff(true);
      toastSuccess(t('invoiceWizard.remindersAreOff'));
    } catch {
      onError(t('invoiceWizard.reminderOffFailed'));
    }
  }

  // Covers loading, a failed lookup and an invoice that needs no notice.
  if (!reminders) return null;
  if (isOff) return <Text style={[texts.quiet, styles.off]}>{t('invoiceWizard.remindersAreOff')}</Text>;
  if (reminders === 'blocked') {
    return (
      <Prompt title={t('howToPay.remindersStartLater')}>
        <Button
          variant="quiet"
          label={t('howToPay.addHowClientsPay')}
          onPress={onSettings}
          style={inPrompt}
        />
      </Prompt>
    );
  }
  return (
    <Prompt title={t('invoiceWizard.firstReminderNotice')} lines={reminders.map(reminderLine)}>
      <Button
        variant="quiet"
        label={t('invoiceWizard.changeReminderTiming')}
        onPress={onSettings}
        style={inPrompt}
      />
      <Button
        variant="quiet"
        label={t('invoiceWizard.turnRemindersOff')}
        disabled={isBusy}
        onPress={() => whileBusy(turnOffReminders)}
        style={inPrompt}
      />
    </Prompt>
  );
}

/** A reminder such as "day 3: still active". */
function reminderLine(day: number, place: number, days: number[]): string {
  // Takes the arguments that map passes. The days 3, 7 and 10 become active, due and overdue: the
  // first and last get their own word, and those between keep "due". A single day is both first
  // and last, so it stays "due" as well.
  let phase = t('invoiceWizard.reminderDue');
  if (days.length > 1 && place === 0) phase = t('invoiceWizard.reminderActive');
  if (days.length > 1 && place === days.length - 1) phase = t('invoiceWizard.reminderOverdue');
  return `${t('invoiceWizard.reminderDay', { day })}: ${phase}`;
}

async function loadIfFirst(invoiceId: string, isCurrent: () => boolean) {
  const businessId = getCachedBusinessId();
  // The business id is part of the key, so a second business used on the same phone still gets its
  // own notice.
  const shownKey = `tavrel_first_invoice_reminders_shown:${businessId}`;
  if (!businessId || (await storage.get(shownKey))) return null;
  const found = await fetchRemindersIfFirst(businessId, invoiceId);
  // An outdated load must not mark the notice as shown, since its result won't be displayed. If
  // the flag can't be stored, the notice still appears now and may appear again later.
  if (found && isCurrent()) storage.set(shownKey, '1').catch(() => {});
  return found;
}

const styles = StyleSheet.create({ off: { textAlign: 'center' } });
