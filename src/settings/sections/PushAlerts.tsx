import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { PickRow } from '@/app/ui/PickRow';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { t, type TextKey } from '@/i18n/messages';
import { getPushPermissionStatus } from '@/messaging/push/registration';
import { onAppStateChange } from '@/platform/appState';
import { links } from '@/platform/links';
import type { FormProps } from '../ui/fields';

type AlertName = 'push_enabled' | 'notify_updates' | 'notify_payment_reminders' | 'notify_crew_alerts';

const ALERTS: [name: AlertName, title: TextKey, hint: TextKey][] = [
  ['push_enabled', 'settings.notifPushToggleLabel', 'settings.notifPushToggleDesc'],
  ['notify_updates', 'settings.notifUpdatesLabel', 'settings.notifUpdatesDesc'],
  ['notify_payment_reminders', 'settings.notifOverdueLabel', 'settings.notifOverdueDesc'],
  ['notify_crew_alerts', 'settings.notifCrewLabel', 'settings.notifCrewDesc'],
];

/** Which notices the owner's phone gets. The other switches are disabled while the first is off. */
export function PushAlerts({ profile, setProfile }: FormProps) {
  const texts = useTextStyles();
  const { warningText } = useTheme();
  const { data: isAllowed = true, reload } = useLoad(getPushPermissionStatus, []);
  // The owner comes back from the phone's settings, to which the warning leads.
  useEffect(() => onAppStateChange((state) => state === 'active' && void reload()), [reload]);
  return (
    <View style={styles.section}>
      <Text style={texts.hint}>{t('settings.notifPushDesc')}</Text>
      {isAllowed ? null : (
        <PickRow
          leading={<Icon name="notifications-off-outline" size={22} color={warningText} />}
          title={t('settings.notifOsOffHint')}
          tone="warning"
          onPress={() => void links.openSettings().catch(() => {})}
        />
      )}
      {ALERTS.map(([name, title, hint]) => (
        <SwitchRow
          key={name}
          title={t(title)}
          hint={t(hint)}
          value={profile[name]}
          disabled={!isAllowed || (name !== 'push_enabled' && !profile.push_enabled)}
          onChange={(isOn) => setProfile((old) => ({ ...old, [name]: isOn }))}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({ section: { gap: Spacing.sm } });
