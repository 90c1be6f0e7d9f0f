import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { isOffice, isOperator } from '@/core/identity';
import { useOfficePermissions } from '@/core/permissions';
import { useHelp } from '@/app/help/help';
import { useHelpChooser } from '@/app/help/useHelpChooser';
import { t, tPlural } from '@/i18n/messages';
import { isMileageCountry } from '@/utils/mileage/country';
import { useNeedsYou } from '@/app/attention/needsYou';
import { newAlertTap } from '@/app/header/alertNavigation';
import { openScreen } from '@/app/navigation/ref';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useHasOperators } from '@/app/useHasOperators';
import { CountMark, StatusMark } from './marks';
import { useMenu } from '@/app/menu/menu';
import { invoiceMark, showOfflineNotesEntry } from '@/app/menu/rules';
import { MILEAGE_ENABLED, TAX_REPORT_ENABLED } from '@/app/menu/switches';
import type { MenuNews } from './useMenuNews';

export function Entries({ news }: { news: MenuNews }) {
  const { hideMenu } = useMenu();
  const { counts } = useNeedsYou();
  const { seeFinances } = useOfficePermissions();
  const hasOperators = useHasOperators();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);

  const go: typeof openScreen = (screen, params) => {
    hideMenu();
    openScreen(screen, params);
  };

  if (isOperator()) {
    return (
      <>
        <Entry icon="home-outline" label={t('menu.myRun')} onPress={() => go('OperatorHome')}>
          <CountMark count={counts.notDone} tone="warning" />
        </Entry>
        <Entry icon="stopwatch-outline" label={t('crewHours.myHours')} onPress={() => go('MyHours')} />
        <View style={styles.divider} />
        <Entry icon="settings-outline" label={t('menu.settings')} onPress={() => go('Settings')} />
        <HelpEntry />
      </>
    );
  }

  const { isOffline, noteCount, mileageCountry, mileageStatus } = news;
  const hasUnfinishedJobs = counts.notDone > 0;
  return (
    <>
      <Entry
        icon="home-outline"
        label={t('phase8.home')}
        note={hasUnfinishedJobs ? tPlural('endOfDay.notMarkedDone', counts.notDone) : undefined}
        onPress={() => go('Home', hasUnfinishedJobs ? { openDayClosure: true } : undefined)}
      >
        <CountMark count={counts.notDone} tone="warning" />
      </Entry>
      <Entry icon="calendar-outline" label={t('menu.calendar')} onPress={() => go('Calendar')} />
      <Entry icon="people-outline" label={t('menu.clients')} onPress={() => go('Clients', newAlertTap())}>
        <CountMark count={counts.seasonal} tone="warning" />
      </Entry>
      {MILEAGE_ENABLED && isMileageCountry(mileageCountry) ? (
        <Entry icon="car-outline" label={t('mileage.title')} onPress={() => go('Mileage')}>
          <StatusMark kind={mileageStatus} />
        </Entry>
      ) : null}
      <Entry icon="cash-outline" label={t('phase7.invoices')} onPress={() => go('JobHistory')}>
        <CountMark {...invoiceMark(counts, seeFinances)} />
      </Entry>
      <Entry icon="document-text-outline" label={t('menu.quotes')} onPress={() => go('Quotes')}>
        <CountMark count={counts.quotes} />
      </Entry>
      <Entry icon="receipt-outline" label={t('menu.expenses')} onPress={() => go('Expenses')} />
      {TAX_REPORT_ENABLED && seeFinances ? (
        <Entry icon="calculator-outline" label={t('phase7.tax')} onPress={() => go('Tax')} />
      ) : null}
      {hasOperators ? (
        <>
          <View style={styles.divider} />
          <Entry icon="stopwatch-outline" label={t('menu.timesheets')} onPress={() => go('Timesheets')}>
            <CountMark count={counts.hoursRequests} tone="warning" />
          </Entry>
          {isOffice() ? null : (
            <Entry icon="people-circle-outline" label={t('menu.team')} onPress={() => go('TeamManagement')} />
          )}
        </>
      ) : null}
      {showOfflineNotesEntry(isOffline, noteCount) ? (
        <Entry
          icon="leaf-outline"
          label={t('menu.bushJournal')}
          color={colors.primary}
          onPress={() => go('BushJournal')}
        >
          <CountMark count={noteCount} tone="warning" />
        </Entry>
      ) : null}
      <View style={styles.divider} />
      <Entry icon="settings-outline" label={t('menu.settings')} onPress={() => go('Settings')}>
        <CountMark count={counts.setup + counts.payout} tone={counts.payout > 0 ? 'danger' : 'warning'} />
      </Entry>
      <View style={styles.gap} />
      <HelpEntry />
    </>
  );
}

function HelpEntry() {
  const { hideMenu } = useMenu();
  const { updates } = useNeedsYou().counts;
  const { supportUnread } = useHelp();
  const chooseHelp = useHelpChooser();
  const styles = useThemedStyles(makeStyles);

  function open(): void {
    hideMenu();
    chooseHelp();
  }
  return (
    <Entry icon="help-circle-outline" label={t('menu.helpTitle')} onPress={open}>
      {updates + supportUnread > 0 ? <View style={styles.dot} /> : null}
    </Entry>
  );
}

interface EntryProps {
  icon: IconName;
  label: string;
  note?: string;
  color?: string;
  onPress: () => void;
  /** A mark at the entry's end. */
  children?: ReactNode;
}

function Entry({ icon, label, note, color, onPress, children }: EntryProps) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.entry, pressed && styles.pressed]}
    >
      <Icon name={icon} size={24} color={color ?? colors.textPrimary} />
      <View style={styles.content}>
        <View style={[styles.texts, note ? styles.withNote : null]}>
          <Text style={[styles.label, color ? { color } : null]}>{label}</Text>
          {note ? <Text style={styles.note}>{note}</Text> : null}
        </View>
        {children}
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    entry: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      paddingHorizontal: Spacing.lg,
      paddingVertical: Spacing.sm,
    },
    pressed: { backgroundColor: colors.bgTertiary },
    // A long mark moves below the label, so that no word is broken.
    content: {
      flex: 1,
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      columnGap: Spacing.md,
    },
    texts: { flexGrow: 1, maxWidth: '100%' }, // phones wouldn't wrap the mark if this could shrink
    withNote: { flexBasis: 0 },
    label: { ...boldText(17), color: colors.textPrimary },
    note: { fontSize: 13, lineHeight: 18, color: colors.textSecondary },
    dot: { width: 10, height: 10, borderRadius: 5, backgroundColor: colors.primary },
    divider: {
      height: StyleSheet.hairlineWidth,
      marginVertical: Spacing.sm,
      marginHorizontal: Spacing.lg,
      backgroundColor: colors.border,
    },
    gap: { height: 8 },
  });
