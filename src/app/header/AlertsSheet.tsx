/*
 * Shows a sheet with two lists: the alerts that need the user, and the latest app updates. The
 * alerts come from the shared alert store and pass through a filter for the right to see finances
 * before they are drawn. A tap on an alert closes the sheet and then opens the alert's screen,
 * while dismissing one takes it out of the store at once and saves that in the background. When no
 * alert is listed, the progress of the count decides what stands in its place.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { getCachedUserId } from '@/core/identity';
import { useOfficePermissions } from '@/core/permissions';
import { useAppUpdates } from '../help/appUpdates';
import { shortDayOnPhone } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { dismissSetupItem } from '../firstRun/checklist';
import { type AttentionAlert, useAlerts, visibleAlertsForFinances } from '../attention/alertStore';
import { putLostNoticesAside, putNoticeAside } from '../attention/bellNotices';
import { useNeedsYou } from '../attention/needsYou';
import { navigateFromNotification } from '../navigation/ref';
import { Icon } from '../ui/Icon';
import { IconButton } from '../ui/IconButton';
import { Loading } from '../ui/Loading';
import { RetryRow } from '../ui/RetryRow';
import { Sheet } from '../ui/Sheet';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '../ui/theme';
import { toneColors } from '../ui/tones';
import { alertNavigationParams } from './alertNavigation';
import { LOOKS } from './looks';

interface Props {
  visible: boolean;
  onClose: () => void;
}

// The sheet begins to close before the next screen opens.
const CLOSING_MS = 150;
/**
 * The most updates listed here; a tap on any of them opens the updates themselves.
 */
const NOTES = 3;

export function AlertsSheet({ visible, onClose }: Props) {
  const { alerts, setAlerts } = useAlerts();
  const { refresh } = useNeedsYou();
  const { seeFinances } = useOfficePermissions();
  const { updates, open: openUpdates } = useAppUpdates();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  // Worked out on each render, so a money alert disappears from an open sheet as soon as the
  // permission goes.
  const listed = visibleAlertsForFinances(alerts, seeFinances);

  function follow(alert: AttentionAlert): void {
    onClose();
    // Takes a new tap number with each call, which lets a screen that is already open tell this
    // tap from the last one.
    const params = alertNavigationParams(alert);
    setTimeout(() => navigateFromNotification(alert.target.screen, params), CLOSING_MS);
  }

  function dismiss(dismissed: AttentionAlert): void {
    const { id, visitIds } = dismissed;
    // What the alert carries decides how it is put aside: visit ids go first, then the notice's
    // own id. An alert with neither leaves `putAside` falsy and is treated as the card payments
    // step of the setup.
    const putAside = visitIds ? putLostNoticesAside(visitIds) : id && putNoticeAside(id);
    // The refresh brings the alert back if it couldn't be dismissed.
    if (putAside) void putAside.catch(() => {}).then(refresh);
    else void dismissSetupItem('connect_stripe', getCachedUserId());
    // Runs without waiting for the saving above, so the row goes at once. It filters the full
    // `alerts`, not `listed`, or the alerts hidden from this user would be lost from the store
    // too. Objects are compared because an alert may have no id.
    setAlerts(alerts.filter((alert) => alert !== dismissed));
  }

  // Opens the same place whichever note was tapped, after the same pause as for an alert.
  function readUpdates(): void {
    onClose();
    setTimeout(openUpdates, CLOSING_MS);
  }

  return (
    <Sheet closeButton visible={visible} title={t('bell.title')} maxShare={0.8} onClose={onClose}>
      <Text role="heading" style={styles.section}>
        {t('bell.needsYou')}
      </Text>
      {listed.map((alert) => {
        // The alert's key picks the icon and the tone, and the tone gives the row its matching
        // text and background colours.
        const { icon, tone } = LOOKS[alert.key];
        const { color, backgroundColor } = toneColors(colors, tone);
        return (
          <View key={alert.id ?? alert.key} style={[styles.row, { backgroundColor }]}>
            <Pressable role="button" onPress={() => follow(alert)} style={styles.alert}>
              <Icon name={icon} size={22} color={color} />
              <Text style={[styles.title, { color }]}>{alert.title}</Text>
              {alert.dismissable ? null : <Icon name="chevron-forward" size={18} color={color} />}
            </Pressable>
            {alert.dismissable ? (
              <IconButton
                icon="close"
                size={20}
                color={color}
                label={t('firstRun.dismiss')}
                onPress={() => dismiss(alert)}
              />
            ) : null}
          </View>
        );
      })}
      {listed.length ? null : <NothingListed />}

      <Text role="heading" style={[styles.section, styles.nextSection]}>
        {t('menu.whatsNew')}
      </Text>
      {updates.slice(0, NOTES).map(({ id, title, published_at }) => (
        <Pressable key={id} role="button" onPress={readUpdates} style={styles.note}>
          <Icon name="sparkles-outline" size={22} color={colors.primary} />
          <View style={styles.noteTexts}>
            <Text style={styles.noteTitle}>{title}</Text>
            <Text style={styles.date}>{shortDayOnPhone(published_at)}</Text>
          </View>
        </Pressable>
      ))}
      {updates.length ? null : <Text style={styles.none}>{t('bell.noNotes')}</Text>}
    </Sheet>
  );
}

/**
 * An empty list doesn't prove that nothing is waiting. While the count runs this shows a spinner,
 * and after a failure a row to try again; the all-clear text is left for the remaining case.
 */
function NothingListed() {
  const { progress, refresh } = useNeedsYou();
  const styles = useThemedStyles(makeStyles);
  if (progress === 'counting') return <Loading />;
  if (progress === 'failed')
    return <RetryRow message={t('common.connectionRetry')} onRetry={() => void refresh()} />;
  return <Text style={styles.none}>{t('bell.allClear')}</Text>;
}

/**
 * A function of the palette, so that the styles follow the theme. `NothingListed` uses it too.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    section: { marginBottom: Spacing.sm, ...boldText(14), color: colors.textSecondary },
    nextSection: { marginTop: Spacing.md },
    row: { flexDirection: 'row', marginBottom: Spacing.sm, borderRadius: Radius.md },
    alert: {
      flex: 1,
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
    },
    title: { flex: 1, ...boldText(16) },
    none: { paddingVertical: Spacing.sm, fontSize: 16, lineHeight: 22, color: colors.textSecondary },
    note: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: Spacing.sm },
    noteTexts: { flex: 1 },
    noteTitle: { ...boldText(16), color: colors.textPrimary },
    date: { fontSize: 13, lineHeight: 18, color: colors.textSecondary },
  });
