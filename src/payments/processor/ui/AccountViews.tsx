import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { t } from '@/i18n/messages';
import type { ReadyConnect } from '@/invoicing/cardSetup/loadConnect';
import { LoadingStripe } from '@/invoicing/cardSetup/LoadingStripe';

const TABS = [
  { id: 'payouts', labelKey: 'settings.stripePayoutsTab', view: 'Payouts' },
  { id: 'payments', labelKey: 'settings.stripePaymentsTab', view: 'Payments' },
] as const;

export type AccountTab = (typeof TABS)[number]['id'];

interface Props {
  connect: ReadyConnect;
  tab: AccountTab;
  onSelect: (tab: AccountTab) => void;
  onLoadError: () => void;
}

/** The processor's payouts and payments under two tabs. Both stay mounted, so that a switch loads nothing again. */
export function AccountViews({ connect: { sdk, instance }, tab, onSelect, onLoadError }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [isLoaded, setIsLoaded] = useState({ payouts: false, payments: false });

  function select(id: AccountTab): void {
    if (id === tab) return;
    logger.logEvent('stripe_payments_tab', { tab: id });
    onSelect(id);
  }

  return (
    <sdk.Provider instance={instance}>
      <View role="tablist" style={styles.tabs}>
        {TABS.map(({ id, labelKey }) => (
          <Pressable
            key={id}
            role="tab"
            aria-selected={id === tab}
            onPress={() => select(id)}
            style={[styles.tab, id === tab && styles.selectedTab]}
          >
            <Text style={[styles.label, id !== tab && styles.quietLabel]}>{t(labelKey)}</Text>
          </Pressable>
        ))}
      </View>
      <View style={styles.fill}>
        {TABS.map(({ id, view }) => {
          const AccountView = sdk[view];
          return (
            <View
              key={id}
              aria-hidden={id !== tab}
              style={[StyleSheet.absoluteFill, id !== tab && styles.hidden]}
            >
              <AccountView
                style={styles.fill}
                onPageDidLoad={() => setIsLoaded((before) => ({ ...before, [id]: true }))}
                onLoadError={({ error }) => {
                  logger.logEvent('stripe_payments_load_error', {
                    tab,
                    message: messageOf(error).slice(0, 100),
                  });
                  onLoadError();
                }}
              />
            </View>
          );
        })}
        {isLoaded[tab] ? null : <LoadingStripe />}
      </View>
    </sdk.Provider>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    tabs: { flexDirection: 'row' },
    tab: {
      flex: 1,
      minHeight: 48,
      alignItems: 'center',
      justifyContent: 'center',
      paddingHorizontal: Spacing.sm,
      borderBottomWidth: 2,
      borderBottomColor: colors.border,
    },
    selectedTab: { borderBottomColor: colors.textPrimary },
    label: textStyles(colors).label,
    quietLabel: { color: colors.textSecondary },
    fill: { flex: 1 },
    hidden: { opacity: 0, pointerEvents: 'none' },
  });
