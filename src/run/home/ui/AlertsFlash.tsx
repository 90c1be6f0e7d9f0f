import { useIsFocused } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { Pressable, StyleSheet, Text } from 'react-native';
import { flashTextOf, useAlerts, visibleAlertsForFinances } from '@/app/attention/alertStore';
import { AlertsSheet } from '@/app/header/AlertsSheet';
import { Icon } from '@/app/ui/Icon';
import { boldText, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';

const FLASH_MS = 4000;

/** Tells once, and briefly, what needs the member's attention. */
export function AlertsFlash() {
  const { alerts, flashText, dismissFlash, markSeen } = useAlerts();
  const { seeFinances } = useOfficePermissions();
  const isFocused = useIsFocused();
  const styles = useThemedStyles(makeStyles);
  const [isSheetOpen, setIsSheetOpen] = useState(false);
  const text = flashText && (seeFinances ? flashText : flashTextOf(visibleAlertsForFinances(alerts, false)));

  useEffect(() => {
    if (!text || !isFocused) return;
    const timer = setTimeout(dismissFlash, FLASH_MS);
    return () => clearTimeout(timer);
  }, [text, isFocused, dismissFlash]);

  function view(): void {
    dismissFlash();
    markSeen();
    setIsSheetOpen(true);
  }

  return (
    <>
      {text ? (
        <Pressable role="button" aria-live="polite" onPress={view} style={styles.banner}>
          <Icon name="notifications" size={18} color={styles.text.color} />
          <Text numberOfLines={2} style={styles.text}>
            {text}
          </Text>
          <Text style={styles.link}>{t('bell.view')}</Text>
        </Pressable>
      ) : null}
      <AlertsSheet visible={isSheetOpen} onClose={() => setIsSheetOpen(false)} />
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // Lies over the list, so that no card moves when the banner comes and goes.
    banner: {
      ...Shadows.floating,
      position: 'absolute',
      top: 0,
      left: 0,
      right: 0,
      minHeight: 68, // hides the figures beneath
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.xs,
      backgroundColor: colors.warningBg,
    },
    text: { flex: 1, ...boldText(14), color: colors.warningText },
    link: { ...boldText(15), color: colors.primaryDark },
  });
