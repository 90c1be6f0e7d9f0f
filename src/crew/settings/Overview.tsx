import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles, useThemePreference } from '@/app/ui/theme';
import { isOperator } from '@/core/identity';
import { LogExporter } from '@/core/logging/exporter';
import { buildSettings } from '@/core/buildSettings';
import { PendingAppUpdate } from '@/help/updates/PendingAppUpdate';
import { usePendingAppUpdate } from '@/app/help/usePendingAppUpdate';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { THEME_KEYS } from '@/settings/AppearanceSetting';
import { askToSignOut } from '@/settings/askToSignOut';
import { ModelConsentRow } from '@/settings/rows/ModelConsentRow';
import { isSettingsInFront } from '@/settings/screen/prepareToRestart';
import { LegalGroup } from '@/settings/legal/LegalGroup';
import { SettingRow } from '@/app/ui/SettingRow';
import { AutoTimerSection } from '@/settings/timer/AutoTimerSection';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { UpNextSection } from '@/settings/UpNextSection';
import { ClockPinRow } from './ClockPinRow';
import { DeleteSignInRow } from './DeleteSignInRow';
import { MileageEntryRow } from './MileageEntryRow';
import { useOwnProfile } from './useOwnProfile';

export type SectionName = 'language' | 'appearance' | 'support';

interface Props {
  onOpen: (section: SectionName) => void;
  onChangePassword: () => void;
  /** Called when the app begins to restart for an update, and if that fails. */
  onRestarting: (isRestarting: boolean) => void;
}

export function Overview({ onOpen, onChangePassword, onRestarting }: Props) {
  const styles = useThemedStyles(makeStyles);
  const language = useLanguage();
  const { preference } = useThemePreference();
  const hasUpdate = usePendingAppUpdate().state === 'offer';
  return (
    <>
      <ProfileCard />
      {isOperator() ? (
        <SettingsGroup padded title={t('settings.groupWork')}>
          <AutoTimerSection bare />
          <UpNextSection bare />
          <MileageEntryRow />
        </SettingsGroup>
      ) : null}
      <SettingsGroup title={t('settings.groupApp')}>
        {hasUpdate ? (
          <PendingAppUpdate
            disabled={false}
            prepareToRestart={isSettingsInFront}
            onBusyChange={onRestarting}
          />
        ) : null}
        <SettingRow
          icon="language-outline"
          title={t('settings.language')}
          value={t(language === 'es' ? 'settings.spanish' : 'settings.english')}
          onPress={() => onOpen('language')}
        />
        <SettingRow
          icon="contrast-outline"
          title={t('phase10.appearance')}
          value={t(THEME_KEYS[preference])}
          onPress={() => onOpen('appearance')}
        />
      </SettingsGroup>
      <SettingsGroup title={t('settings.groupAccount')}>
        <SettingRow icon="key-outline" title={t('settings.changePassword')} onPress={onChangePassword} />
        <ClockPinRow />
        <ModelConsentRow />
        <SettingRow
          icon="help-buoy-outline"
          title={t('settings.supportFeedback')}
          onPress={() => onOpen('support')}
        />
        <SettingRow
          icon="bug-outline"
          title={t('settings.sendDebugLogBtn')}
          chevron={false}
          onPress={() => void LogExporter.exportLogs()}
        />
        <DeleteSignInRow />
      </SettingsGroup>
      <LegalGroup />
      <SettingsGroup>
        <SettingRow
          destructive
          icon="log-out-outline"
          title={t('quickAdd.signOut')}
          chevron={false}
          onPress={() => void askToSignOut('operator_settings')}
        />
      </SettingsGroup>
      <Text style={styles.version}>{t('settings.appVersion', { version: buildSettings.appVersion() })}</Text>
    </>
  );
}

function ProfileCard() {
  const styles = useThemedStyles(makeStyles);
  const { name, email } = useOwnProfile();
  return (
    <View style={styles.card}>
      <Icon name="person-circle-outline" size={44} color={styles.name.color} />
      <View style={styles.fill}>
        <Text style={styles.name}>{name || t('settings.teamMemberFallback')}</Text>
        {email ? <Text style={styles.email}>{email}</Text> : null}
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: 76,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      paddingVertical: Spacing.sm,
      paddingHorizontal: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    fill: { flex: 1 },
    name: textStyles(colors).title,
    email: textStyles(colors).hint,
    version: { ...textStyles(colors).hint, textAlign: 'center' },
  });
