/*
 * Prints the app version, then the running code on channels that `isRestartChannel` accepts, then
 * the cached time zone if there is one. The details of the code come from `updates.installed`.
 */
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { getCachedTzid } from '@/core/identity';
import { buildSettings } from '@/core/buildSettings';
import { isRestartChannel } from '@/app/help/restartMemory';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { updates } from '@/platform/updates';

/** The app's version, and the time zone of the business's days. */
export function VersionLines() {
  const styles = useThemedStyles(makeStyles);
  const { channel } = updates.installed;
  const zone = getCachedTzid();
  // Zone names use underscores for spaces, so "America/New_York" is shown as "America/New York".
  return (
    <View>
      <Text style={styles.line}>{t('settings.appVersion', { version: buildSettings.appVersion() })}</Text>
      {isRestartChannel(channel) ? (
        <Text style={[styles.line, styles.warning]}>{`${runningCode()} · ${channel}`}</Text>
      ) : null}
      {zone ? <Text style={styles.line}>{zone.replaceAll('_', ' ')}</Text> : null}
    </View>
  );
}

/** For our testers, so only in English. */
function runningCode(): string {
  // Embedded code is answered first, as it needs neither a date nor an id.
  const { isEmbedded, createdAt, updateId } = updates.installed;
  if (isEmbedded) return 'Code: embedded (no OTA)';
  const made = createdAt?.toLocaleString(getDateLocale(), {
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
  // The creation time wins, then the first 8 characters of the update's id. `||` also turns an
  // empty id into "unknown".
  return `Code: ${made ?? (updateId?.slice(0, 8) || 'unknown')}`;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: { ...textStyles(colors).hint, textAlign: 'center' },
    warning: { color: colors.warningText },
  });
