import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { IconButton } from '@/app/ui/IconButton';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { logger } from '@/core/logging/logger';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { updates } from '@/platform/updates';
import { apkDownloadUrl } from './appPackage';

const LEGACY_RUNTIME = '2.2.0';
const SNOOZED_AT_KEY = 'legacy_banner_snoozed_at';
const SNOOZE_MS = 24 * 60 * 60_000;

/** Tells members with an old build, which gets no updates any more, to install the app anew. */
export const LegacyVersionBanner = () =>
  updates.installed.runtimeVersion === LEGACY_RUNTIME ? <Banner /> : null;

async function isDue(): Promise<boolean> {
  const snoozedAt = await storage.get(SNOOZED_AT_KEY).catch(() => null);
  const passed = Date.now() - Number(snoozedAt ?? Number.NaN);
  // If the clock was set back, the time is negative. Then show the banner, or it would stay away too long.
  return !(passed >= 0 && passed < SNOOZE_MS);
}

// These texts stay English in every language, so they are in no catalogue.
function Banner() {
  const styles = useThemedStyles(makeStyles);
  const { data: isWanted } = useLoad(isDue, []);
  const [isHidden, setIsHidden] = useState(false);

  function hide(): void {
    logger.logEvent('legacy_banner_dismiss');
    setIsHidden(true);
    storage.set(SNOOZED_AT_KEY, String(Date.now())).catch(() => {});
  }

  function download(): void {
    logger.logEvent('legacy_banner_download');
    links.open(apkDownloadUrl()).catch(() => {});
  }

  if (!isWanted || isHidden) return null;
  return (
    <View style={styles.banner}>
      <View style={styles.words}>
        <Text style={styles.text}>
          <Text style={styles.strong}>This is a Legacy version and is no longer being maintained. </Text>
          Your app will still work, but if you want new features, download the latest from the website.
        </Text>
        <IconButton
          icon="close"
          size={20}
          color={styles.text.color}
          label="Hide for a day"
          onPress={hide}
          style={styles.close}
        />
      </View>
      <Button icon="download-outline" label="Download the new app" onPress={download} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    banner: {
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingBottom: 12,
      backgroundColor: colors.warningBg,
    },
    words: { flexDirection: 'row', alignItems: 'flex-start' },
    text: { flex: 1, paddingTop: 12, fontSize: 15, lineHeight: 20, color: colors.warningText },
    strong: boldText(15),
    close: { marginRight: -Spacing.md },
  });
