/*
 * Draws one client as a card: an initial, a summary, and a button for editing or, in the archive,
 * for restoring. `ClientRow` handles the presses and hands its props on to `Summary`, which picks
 * the lines and facts to show. Neither loads client data, so what the card says about money and
 * agreements depends on what the list passes in. Optional facts take no room when they don't
 * apply.
 */
import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { getCachedCountry } from '@/core/identity';
import { amountWithCents } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { AutopayMark, SeasonalMark } from '@/run/cards/cardFrame';
import type { SavedClient } from '../../types';
import { matchHint } from '../../clientLists';

export interface RowActions {
  /**
   * Not called for archived clients, whose rows can't be pressed.
   */
  onOpen: (clientId: string) => void;
  /** Missing, like `onRestore`, if the user may not change clients. */
  onEdit?: (client: SavedClient) => void;
  /**
   * Used only in the archive, where it takes the place of `onEdit`.
   */
  onRestore?: (client: SavedClient) => void;
}

interface Props extends RowActions {
  client: SavedClient;
  /**
   * Goes to `matchHint`, which may add a line below the address.
   */
  query: string;
  isArchive: boolean;
  hasAutopay: boolean;
  isSeasonal: boolean;
  /**
   * Shown only above 0, so 0 also serves for an amount that the user may not see.
   */
  owed: number;
  /** The client owes an invoice above the AutoPay limit. */
  isAboveLimit: boolean;
  /**
   * Shown from 2 upwards; a single address is the normal case.
   */
  addressCount: number;
}

/**
 * `memo` skips a row whose props are all identical to the last ones. A parent that makes a new
 * `onOpen` or `client` object at each render loses this, and every drawn row renders again.
 */
export const ClientRow = memo(function ClientRow(props: Props) {
  const { client, isArchive, onOpen, onEdit, onRestore } = props;
  // The result isn't used. The call ties the row to the language, because `memo` would otherwise
  // keep a row with unchanged props in the old one.
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  // Destructuring takes the first character of the trimmed name: " Ann" gives "A". A missing or
  // blank name gives an empty string, which has no first character, so the default "#" applies. It
  // goes by code points, so an emoji outside the basic range isn't cut in half.
  const [initial = '#'] = client.name?.trim() ?? '';

  // The edit and restore buttons are siblings of the large pressable, not children. A press on
  // them therefore doesn't open the client, and "Restore" stays bright and usable while the rest
  // of an archived row is dimmed and disabled.
  return (
    <View testID="client-row" style={styles.row}>
      <Pressable
        role="button"
        disabled={isArchive}
        onPress={() => onOpen(client.id)}
        style={({ pressed }) => [styles.main, (pressed || isArchive) && styles.dimmed]}
      >
        <View aria-hidden style={styles.avatar}>
          <Text style={styles.initial}>{initial}</Text>
        </View>
        <Summary {...props} />
      </Pressable>
      {isArchive && onRestore ? (
        <LinkButton
          label={t('clients.restore')}
          aria-label={t('clients.restore')}
          onPress={() => onRestore(client)}
          style={styles.restore}
        />
      ) : null}
      {!isArchive && onEdit ? (
        <IconButton
          icon="create-outline"
          color={colors.textSecondary}
          label={t('common.edit')}
          onPress={() => onEdit(client)}
          style={styles.edit}
        />
      ) : null}
    </View>
  );
});

/**
 * Not memoised itself: it renders whenever `ClientRow` does, and so follows a change of language
 * with it.
 */
function Summary(props: Props) {
  const { client, query, isArchive, hasAutopay, isSeasonal, owed, isAboveLimit, addressCount } = props;
  const styles = useThemedStyles(makeStyles);
  // May be empty, in which case the line is left out.
  const hint = matchHint(client, query);
  return (
    <View style={styles.summary}>
      <View style={styles.nameLine}>
        <Text numberOfLines={1} style={styles.name}>
          {client.name || t('clients.unnamed')}
        </Text>
        {hasAutopay ? <AutopayMark /> : null}
        {isSeasonal ? <SeasonalMark /> : null}
      </View>
      {client.address_text ? (
        <Text numberOfLines={1} style={styles.detail}>
          {client.address_text}
        </Text>
      ) : null}
      {hint ? (
        <Text numberOfLines={1} style={[styles.detail, styles.hint]}>
          {t(hint.key, hint.params)}
        </Text>
      ) : null}
      <View style={styles.facts}>
        {isArchive ? <Text style={styles.fact}>{t('phase5.filterArchived')}</Text> : null}
        {addressCount > 1 ? (
          <Text style={styles.fact}>{t('phase5.propertyCount', { count: addressCount })}</Text>
        ) : null}
        {owed > 0 ? (
          <Text style={[styles.fact, styles.owed]}>
            {t('phase5.owedAmount', {
              symbol: getCurrencySymbol(getCachedCountry()),
              amount: amountWithCents(owed, ''),
            })}
          </Text>
        ) : null}
        {isAboveLimit ? <Text style={styles.fact}>{t('quickAdd.overAutopayLimit')}</Text> : null}
      </View>
    </View>
  );
}

/**
 * `name` can shrink, so a long name is cut short and leaves room for the marks beside it. `hint`
 * and `owed` only change a colour, so they must come after `detail` and `fact` in the style
 * arrays.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      marginBottom: Spacing.sm,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    main: {
      flex: 1,
      minHeight: 64,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingLeft: 12,
      paddingVertical: 10,
    },
    dimmed: { opacity: 0.6 },
    avatar: {
      width: 40,
      height: 40,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 20,
      backgroundColor: colors.infoBg,
    },
    initial: { ...boldText(18), paddingTop: 3, color: colors.primaryDark },
    summary: { flex: 1 },
    nameLine: { flexDirection: 'row', alignItems: 'center' },
    name: { flexShrink: 1, ...boldText(18), paddingTop: 2, color: colors.textPrimary },
    detail: textStyles(colors).hint,
    hint: { color: colors.primary },
    facts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12 },
    fact: { fontSize: 14, lineHeight: 20, fontWeight: '600', color: colors.textSecondary },
    owed: { color: colors.danger },
    edit: { width: 52 },
    restore: { paddingHorizontal: Spacing.md },
  });
