import { StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { embeddedRow } from '@/core/embedded';
import { wholeAmount } from '@/core/money';
import { t } from '@/i18n/messages';
import { RowButton, type SwipeRegistry, SwipeableJobRow } from '@/run/cards/swipeRow';
import { amountOf } from '../../../../supabase/functions/_shared/invoices/amountAsked';
import type { OverdueInvoiceRow } from '../../day/closureData';

interface Props {
  invoice: OverdueInvoiceRow;
  registry: SwipeRegistry;
  onRemind: (invoice: OverdueInvoiceRow) => void;
  onPaid: (invoice: OverdueInvoiceRow) => void;
  onVoid: (invoice: OverdueInvoiceRow) => void;
}

/** An overdue invoice. A tap reminds its client; pushed aside it can be marked paid, or made void. */
export function OverdueRow({ invoice, registry, onRemind, onPaid, onVoid }: Props) {
  const styles = useThemedStyles(makeStyles);
  const closing = (act: (invoice: OverdueInvoiceRow) => void) => () => {
    registry.close(invoice.id);
    act(invoice);
  };
  return (
    <SwipeableJobRow
      id={invoice.id}
      registry={registry}
      bottomGap={0}
      left={{ label: t('term.paid'), icon: 'checkmark', onPress: closing(onPaid) }}
      right={{ label: t('invoices.sheet.voidInvoice'), icon: 'close', onPress: closing(onVoid) }}
    >
      <RowButton
        onPress={() => onRemind(invoice)}
        style={({ pressed }) => [styles.row, pressed && styles.pressed]}
      >
        <Text style={styles.amount}>{wholeAmount(amountOf(invoice))}</Text>
        <Text numberOfLines={1} style={styles.name}>
          {embeddedRow(invoice.clients)?.name || t('dayClosure.unknown')}
        </Text>
        <Icon name="chatbubble-ellipses-outline" size={20} color={styles.name.color} />
      </RowButton>
    </SwipeableJobRow>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      paddingHorizontal: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    pressed: { opacity: 0.7 },
    amount: { ...textStyles(colors).label, color: colors.danger },
    name: { ...textStyles(colors).body, flex: 1 },
  });
