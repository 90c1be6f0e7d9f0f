/*
 * Shows a card with the clients of one pin group. A single client gets one row with its address;
 * several get a heading with their number and a scrolling list of ruled rows without addresses.
 * The match set decides both the order of the rows and which names are muted. A tap on a row is
 * logged and then passed to the parent as the client's id.
 */
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import {
  boldText,
  Radius,
  Shadows,
  Spacing,
  type ThemePalette,
  useTheme,
  useThemedStyles,
} from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { t, tPlural } from '@/i18n/messages';
import { isPinDimmed, type MatchSet, orderGroupClients, type PinGroup } from '../details/clientPins';

interface Props {
  group: PinGroup;
  matches: MatchSet;
  /** A longer list scrolls. */
  listHeight: number;
  onOpenClient: (clientId: string) => void;
}

/** The clients at the tapped pin. */
export function SpotCard({ group, matches, listHeight, onOpenClient }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const stacked = group.clients.length > 1;

  function open(clientId: string): void {
    logger.logEvent('clients_map_client_opened', { stacked });
    onOpenClient(clientId);
  }

  // Rows are built once and placed in either layout below. An empty name shows the text for
  // unnamed clients, and an empty address adds no line.
  const rows = orderGroupClients(group, matches).map(({ id, name, address }) => (
    <Pressable key={id} role="button" onPress={() => open(id)} style={[styles.row, stacked && styles.ruled]}>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.name, isPinDimmed(id, matches) && styles.muted]}>
          {name || t('clients.unnamed')}
        </Text>
        {!stacked && address ? (
          <Text numberOfLines={2} style={styles.address}>
            {address}
          </Text>
        ) : null}
      </View>
      <Icon name="chevron-forward" size={18} color={colors.textSecondary} />
    </Pressable>
  ));

  // The key makes the list of another group mount anew, so it starts at the top instead of keeping
  // the last scroll offset. With taps set to "handled", a row reacts to the first tap while the
  // keyboard is open; by default that tap would only close the keyboard.
  return (
    <View testID="spot-card" style={styles.card}>
      {stacked ? (
        <>
          <Text role="heading" style={styles.header}>
            {tPlural('clients.mapClientsHere', group.clients.length)}
          </Text>
          <ScrollView key={group.key} keyboardShouldPersistTaps="handled" style={{ maxHeight: listHeight }}>
            {rows}
          </ScrollView>
        </>
      ) : (
        rows
      )}
    </View>
  );
}

/**
 * The card is pinned left, right and at the bottom but has no top, so its height follows the
 * content and it grows upwards.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      position: 'absolute',
      right: Spacing.sm,
      bottom: Spacing.sm,
      left: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
      ...Shadows.floating,
    },
    header: {
      paddingHorizontal: 12,
      fontSize: 13,
      lineHeight: 24,
      fontWeight: '600',
      color: colors.textSecondary,
    },
    row: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      paddingHorizontal: 12,
      paddingVertical: 6,
    },
    ruled: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.border },
    texts: { flex: 1 },
    name: { ...boldText(17), paddingTop: 2, color: colors.textPrimary },
    muted: { color: colors.textSecondary },
    address: { fontSize: 14, lineHeight: 18, color: colors.textSecondary },
  });
