/*
 * Shows a bar that folds the clients' map in and out. The open state begins undefined, is filled
 * from storage after mounting, and from then on follows the taps, which also write it back. The
 * map is mounted only while the panel is open, so folding it away discards the map's own state.
 */
import { memo, useEffect, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { animateNextLayout } from '@/platform/motion';
import { storage } from '@/platform/storage';
import { ClientMap, type ClientMapProps } from './ClientMap';

export const CLIENT_MAP_EXPANDED_KEY = 'clients_map_expanded';

/** A bar that opens the map of the clients. The phone remembers whether it was left open. */
export const ClientMapPanel = memo(function ClientMapPanel(props: ClientMapProps) {
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  // Undefined until the stored state was read, or the user has tapped the bar.
  const [isOpen, setIsOpen] = useState<boolean>();

  // The read can finish after a tap. The updater therefore keeps a value that is already set: if
  // the user has just closed the panel, `false ?? …` stays false, and a stored '1' can't open it
  // again. A failed read leaves the state undefined, which is shown as closed.
  useEffect(() => {
    storage.get(CLIENT_MAP_EXPANDED_KEY).then(
      (stored) => setIsOpen((toggled) => toggled ?? stored === '1'),
      () => {},
    );
  }, []);

  function toggle(): void {
    // Undefined counts as closed, so a tap before the read has finished opens the map.
    const expanded = !isOpen;
    animateNextLayout();
    setIsOpen(expanded);
    // If the write fails, the panel still toggles, and only the remembered state is out of date.
    storage.set(CLIENT_MAP_EXPANDED_KEY, expanded ? '1' : '0').catch(() => {});
    logger.logEvent('clients_map_toggled', { expanded });
  }

  return (
    <View style={styles.panel}>
      <Pressable role="button" aria-expanded={!!isOpen} onPress={toggle} style={styles.bar}>
        <Icon name="map-outline" size={20} color={colors.primary} />
        <Text style={styles.label}>{t(isOpen ? 'clients.hideMap' : 'clients.showMap')}</Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={colors.textSecondary} />
      </Pressable>
      {isOpen ? <ClientMap {...props} /> : null}
    </View>
  );
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      marginHorizontal: Spacing.md,
      marginBottom: Spacing.sm,
      overflow: 'hidden',
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    bar: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: 14,
    },
    label: { flex: 1, ...boldText(16), paddingTop: 2, color: colors.primary },
  });
