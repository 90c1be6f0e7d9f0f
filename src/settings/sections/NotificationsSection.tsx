import { memo, type ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Section } from '@/app/ui/Section';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';
import { SERVER_SMS_ENABLED, serverSmsAvailableHere } from '@/messaging/serverSms';
import { ServerSmsSection } from '@/messaging/settings/ServerSmsSection';
import type { FormProps } from '../ui/fields';
import { PaymentReminders, type ReminderProps } from './PaymentReminders';
import { PushAlerts } from './PushAlerts';

type Part = 'push' | 'messaging' | 'reminders';

const TITLES: Record<Part, TextKey> = {
  push: 'settings.notifPushTitle',
  messaging: 'settings.notifMessagingTitle',
  reminders: 'settings.notifPaymentRemindersTitle',
};

interface Props extends ReminderProps {
  /** Without it, all parts are shown, each under its title. */
  part?: Part;
}

/** Settings for notifications to the owner and messages to clients. */
export const NotificationsSection = memo(function NotificationsSection({ part, ...props }: Props) {
  useLanguage();
  const shown = (one: Part, content: ReactNode) => {
    if (part) return part === one ? content : null;
    return <Section title={t(TITLES[one])}>{content}</Section>;
  };
  return (
    <View style={styles.section}>
      {SERVER_SMS_ENABLED && (!part || part === 'messaging') ? (
        <ServerSmsSection enabled={serverSmsAvailableHere()} />
      ) : null}
      {shown('push', <PushAlerts {...props} />)}
      {shown('messaging', <Messaging {...props} />)}
      {shown('reminders', <PaymentReminders {...props} />)}
    </View>
  );
});

function Messaging({ profile, setProfile }: FormProps) {
  const texts = useTextStyles();
  return (
    <>
      <Text style={texts.hint}>{t('settings.notifMessagingDesc')}</Text>
      <SwitchRow
        title={t('settings.notifCopyClipboardLabel')}
        hint={t('settings.notifCopyClipboardDesc')}
        value={profile.sms_copy_to_clipboard}
        onChange={(sms_copy_to_clipboard) => setProfile((old) => ({ ...old, sms_copy_to_clipboard }))}
      />
    </>
  );
}

const styles = StyleSheet.create({ section: { gap: Spacing.md } });
