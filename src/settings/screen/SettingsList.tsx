import { Pressable, StyleSheet, Text, View } from 'react-native';
import { openScreen } from '@/app/navigation/ref';
import { Button } from '@/app/ui/Button';
import { Icon, type IconName } from '@/app/ui/Icon';
import { RetryRow } from '@/app/ui/RetryRow';
import { SearchField } from '@/app/ui/SearchField';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles, useThemePreference } from '@/app/ui/theme';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { useHasOperators } from '@/app/useHasOperators';
import { isOperator } from '@/core/identity';
import { useHelp } from '@/app/help/help';
import { PendingAppUpdate } from '@/help/updates/PendingAppUpdate';
import { usePendingAppUpdate } from '@/app/help/usePendingAppUpdate';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { askToSignOut } from '../askToSignOut';
import { DeleteAccountRow } from '../deletion/DeleteAccountRow';
import { BankFeedsRow } from '../rows/BankFeedsRow';
import { bankFeedsRowState } from '../rows/bankFeedsRow';
import { LegalGroup } from '../legal/LegalGroup';
import { ModelConsentRow } from '../rows/ModelConsentRow';
import { SettingRow } from '@/app/ui/SettingRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { noteExclusiveWork, useExclusiveWork } from './exclusiveWork';
import { prepareToRestartForUpdate } from './prepareToRestart';
import { ProfileCard } from './ProfileCard';
import { SetupStepsCard } from './SetupStepsCard';
import { isOwnBusiness, summaryOf } from './summaries';
import type { useSettingsSearch } from './useSettingsSearch';
import { useSettingsStore } from './useSettingsStore';
import { VersionLines } from './VersionLines';
import { SETTINGS_GROUPS, type RowKey, type SettingsView, VIEW_TITLES } from './views';

interface Props {
  search: ReturnType<typeof useSettingsSearch>;
  onOpen: (view: SettingsView) => void;
  onSendReport: () => void;
}

export function SettingsList({ search: { typed, search, matches }, onOpen, onSendReport }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { openHelp } = useHelp();
  const { store, settings } = useSettingsStore();
  const isShown = useShownRows();
  const signOut = useOneAtATime(askToSignOut); // on a slow line, the question takes a moment to appear
  const isFound = (key: string) => !matches || matches.has(key);
  // A word may match only rows that this owner doesn't have.
  const isAnyFound =
    isFound('profile') ||
    isFound('legal') ||
    Object.values(SETTINGS_GROUPS).some(({ rows }) => rows.some((key) => isShown(key) && isFound(key)));
  const row = (key: RowKey) => <Row key={key} name={key} onOpen={onOpen} onSendReport={onSendReport} />;
  return (
    <>
      {isFound('profile') ? <ProfileCard onOpen={() => onOpen('profile')} /> : null}
      <SetupStepsCard />
      <View style={styles.search}>
        <SearchField
          label={t('settings.search')}
          clearLabel={t('invoices.clearSearch')}
          value={typed}
          onChange={search}
        />
      </View>
      {settings.failure ? (
        <RetryRow message={settings.failure} onRetry={() => void store.fetchInitialData()} />
      ) : null}
      {isAnyFound ? null : (
        <>
          <Text style={styles.nothing}>{t('settings.noMatches')}</Text>
          <Button
            icon="help-circle-outline"
            variant="quiet"
            label={t('settings.askHelp')}
            onPress={() => openHelp('assistant')}
          />
        </>
      )}
      {Object.values(SETTINGS_GROUPS).map(({ titleKey, rows }) => (
        <SettingsGroup key={titleKey} title={t(titleKey)}>
          {rows.filter((key) => isShown(key) && isFound(key)).map(row)}
        </SettingsGroup>
      ))}
      {isFound('legal') ? <LegalGroup /> : null}
      <Pressable
        role="button"
        onPress={() => void signOut('settings_sign_out')}
        style={({ pressed }) => [styles.signOut, pressed && styles.pressed]}
      >
        <Icon name="log-out-outline" size={20} color={styles.signOutLabel.color} />
        <Text style={styles.signOutLabel}>{t('quickAdd.signOut')}</Text>
      </Pressable>
      <VersionLines />
    </>
  );
}

/** Whether the row is shown. A group must know that before it renders its own frame. */
function useShownRows(): (key: RowKey) => boolean {
  const { settings } = useSettingsStore();
  const hasUpdate = usePendingAppUpdate().state === 'offer';
  return (key) => {
    if (key === 'team') return !isOperator();
    if (key === 'bankfeeds') return bankFeedsRowState() !== 'hidden';
    if (key === 'update') return hasUpdate;
    return key !== 'accountant' || isOwnBusiness(settings);
  };
}

const ICONS: Record<Exclude<SettingsView, 'profile'>, IconName> = {
  team: 'people-outline',
  hours: 'time-outline',
  routes: 'navigate-outline',
  services: 'list-outline',
  timers: 'stopwatch-outline',
  paid: 'card-outline',
  banktax: 'business-outline',
  invoicing: 'document-text-outline',
  alerts: 'notifications-outline',
  messaging: 'chatbubble-ellipses-outline',
  language: 'language-outline',
  appearance: 'contrast-outline',
  accountant: 'calculator-outline',
  export: 'download-outline',
};

interface RowProps extends Pick<Props, 'onOpen' | 'onSendReport'> {
  name: RowKey;
}

function Row({ name, onOpen, onSendReport }: RowProps) {
  if (name === 'bankfeeds') return <BankFeedsRow />;
  if (name === 'update') return <UpdateRow />;
  if (name === 'ai') return <ModelConsentRow />;
  if (name === 'delete') return <DeleteAccountRow />;
  if (name === 'password') {
    return (
      <SettingRow
        icon="key-outline"
        title={t('settings.changePassword')}
        onPress={() => openScreen('ResetPassword')}
      />
    );
  }
  if (name === 'debug') {
    return (
      <SettingRow
        icon="bug-outline"
        title={t('settings.sendDebugReportTitle')}
        chevron={false}
        onPress={onSendReport}
      />
    );
  }
  return <ViewRow name={name} onPress={() => onOpen(name)} />;
}

function ViewRow({ name, onPress }: { name: keyof typeof ICONS; onPress: () => void }) {
  const { settings } = useSettingsStore();
  const phone = {
    hasCrew: useHasOperators(),
    language: useLanguage(),
    theme: useThemePreference().preference,
  };
  return (
    <SettingRow
      icon={ICONS[name]}
      title={t(VIEW_TITLES[name])}
      value={summaryOf(name, settings, phone)}
      onPress={onPress}
    />
  );
}

function UpdateRow() {
  const { isSaving } = useSettingsStore().settings;
  const { isUploadingLogo } = useExclusiveWork();
  return (
    <PendingAppUpdate
      prepareToRestart={prepareToRestartForUpdate}
      disabled={isUploadingLogo || isSaving}
      onBusyChange={(isRestarting) => noteExclusiveWork({ isRestarting })}
    />
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // The field has margins of its own.
    search: { marginHorizontal: -Spacing.md, marginBottom: -Spacing.sm },
    nothing: { ...textStyles(colors).quiet, textAlign: 'center' },
    signOut: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      marginTop: Spacing.md,
    },
    signOutLabel: { ...textStyles(colors).label, color: colors.danger },
    pressed: { opacity: 0.6 },
  });
