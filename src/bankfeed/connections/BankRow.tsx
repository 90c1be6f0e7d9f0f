/*
 * Draws one linked bank: its name and balance, the account, a line on how its syncing stands, and
 * the buttons to reconnect or disconnect. It holds no state and starts nothing itself; the card
 * around it passes in what is running and what a press does. The state line comes from
 * `bankConnectionState`, so the row only turns that state into words.
 */
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountWithCents, fromCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import type { BankConnection } from '../../../supabase/functions/_shared/bank/types';
import { bankFeedCountry } from '@/app/bankFeedRegion';
import { bankConnectionState } from './connectionState';
import { whenText } from './whenText';

interface Props {
  connection: BankConnection;
  /** An action is running, so no other can be started. */
  isBusy: boolean;
  /** This bank is being disconnected. */
  isEnding: boolean;
  /** Absent where this build can't link banks. */
  onReconnect?: () => void;
  /**
   * Unlike `onReconnect` this is required, so a bank can be disconnected even where none can be
   * linked.
   */
  onDisconnect: () => void;
}

export function BankRow({ connection, isBusy, isEnding, onReconnect, onDisconnect }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { status, institution_name, display_name, last4, balance_current_cents } = connection;
  // This is the same test that makes `bankConnectionState` answer "attention", so the red text and
  // the Reconnect button appear together. A failed sync keeps the plain hint style and gets no
  // such button.
  const isBroken = status === 'inactive';
  // `||` rather than `??` lets an empty name fall through to the next choice too.
  const name = institution_name || display_name || t('bankFeed.linkTitle');
  // Missing parts drop out with their space: "Business account" and "1001" give "Business account
  // ••1001", and the digits alone give "••1001". With neither, the text is empty and its line
  // isn't drawn.
  const account = [display_name, last4 && `••${last4}`].filter(Boolean).join(' ');

  return (
    <View style={styles.bank}>
      <View style={styles.line}>
        <Text style={styles.name}>{name}</Text>
        <Text style={styles.balance}>{balanceText(balance_current_cents)}</Text>
      </View>
      {account ? <Text style={styles.hint}>{account}</Text> : null}
      <Text style={isBroken ? styles.broken : styles.hint}>{stateText(connection)}</Text>
      <View style={styles.line}>
        {isBroken ? (
          <LinkButton
            label={t('bankFeed.linkReconnect')}
            aria-label={`${t('bankFeed.linkReconnect')} ${name}`}
            disabled={isBusy || !onReconnect}
            onPress={() => onReconnect?.()}
          />
        ) : null}
        {isEnding ? (
          <ActivityIndicator color={styles.name.color} style={styles.spinner} />
        ) : (
          <LinkButton
            label={t('bankFeed.linkDisconnect')}
            aria-label={`${t('bankFeed.linkDisconnect')} ${name}`}
            disabled={isBusy}
            onPress={onDisconnect}
          />
        )}
      </View>
    </View>
  );
}

function balanceText(cents: number | null): string {
  // Null is an unknown balance and gets a dash. The strict comparison keeps zero out of this
  // branch, so an empty account still shows an amount. For an Australian business 184250 cents
  // reads $1,842.50.
  if (cents === null) return '—';
  return amountWithCents(fromCents(cents), getCurrencySymbol(bankFeedCountry()));
}

function stateText(connection: BankConnection): string {
  // There is no default case, so with strict null checks a new state fails to compile until it has
  // a text here.
  switch (bankConnectionState(connection)) {
    case 'attention':
      return t('bankFeed.linkNeedsAttention');
    case 'error':
      return t('bankFeed.syncFailed');
    case 'fetching':
      return t('bankFeed.linkFetching');
    case 'empty':
      return t('bankFeed.linkNoHistory');
    case 'stalled':
      return t('bankFeed.linkNoHistoryRefresh');
    // This state is given only when `last_synced_at` is set, so `whenText` gets a value here.
    case 'synced':
      return t('bankFeed.linkSynced', { when: whenText(connection.last_synced_at) });
  }
}

/**
 * The spinner takes the Disconnect button's place and has a minimum height, so the line doesn't
 * collapse while the bank is ending. It also reads its colour from `name`.
 */
const makeStyles = (colors: ThemePalette) => {
  const { label, hint } = textStyles(colors);
  return StyleSheet.create({
    bank: {
      gap: Spacing.xs,
      paddingTop: Spacing.sm,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
    line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
    name: { ...label, flex: 1 },
    balance: label,
    hint,
    broken: { ...hint, color: colors.danger },
    spinner: { minHeight: 48 },
  });
};
