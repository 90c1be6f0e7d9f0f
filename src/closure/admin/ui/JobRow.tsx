import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { resolveBusinessTz } from '@/core/businessDay';
import { wholeAmount } from '@/core/money';
import { isOneOf, SETTLED_OR_SETTLING_STATES } from '@/core/states';
import { timeOfDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { RowButton, type SwipeRegistry, SwipeableJobRow } from '@/run/cards/swipeRow';
import type { ClosureDayJob } from '../../day/closureData';
import type { DayClosureJobRow } from '../../day/jobRows';

export interface JobRowActions {
  registry: SwipeRegistry;
  open: (job: ClosureDayJob) => void;
  markPaid: (job: ClosureDayJob) => void;
  remove: (job: ClosureDayJob) => void;
}

interface Props {
  row: DayClosureJobRow;
  /** The row is in the list by price, not in a member's card. */
  isByPrice?: boolean;
  actions: JobRowActions;
}

/** Nothing is left to be paid, or the card processor decides whether the job is paid. */
const NOT_PAYABLE_STATES = [...SETTLED_OR_SETTLING_STATES, 'refunded', 'disputed'] as const;

/** A finished job. Pushed to the right it can be marked paid, to the left deleted. */
export function JobRow({ row, isByPrice = false, actions }: Props) {
  const { id, raw, clientName } = row;
  const styles = useThemedStyles(makeStyles);
  const closing = (act: (job: ClosureDayJob) => void) => () => {
    actions.registry.close(id);
    act(raw);
  };
  const paid = { label: t('term.paid'), icon: 'checkmark', onPress: closing(actions.markPaid) } as const;
  const price = <Text style={styles.price}>{wholeAmount(row.price)}</Text>;
  return (
    <SwipeableJobRow
      id={id}
      registry={actions.registry}
      bottomGap={0}
      left={isOneOf(NOT_PAYABLE_STATES, row.paymentStatus) ? null : paid}
      right={{ label: t('common.delete'), icon: 'trash-outline', onPress: closing(actions.remove) }}
    >
      <RowButton
        onPress={() => actions.open(raw)}
        style={({ pressed }) => [styles.row, isByPrice && styles.card, pressed && styles.pressed]}
      >
        {isByPrice ? price : null}
        <View style={styles.texts}>
          <Text numberOfLines={1} style={styles.name}>
            {isByPrice ? `${clientName} — ${row.serviceType}` : clientName}
          </Text>
          <Text style={styles.detail}>{isByPrice ? row.operatorName : timesOf(row)}</Text>
        </View>
        {row.notes && !isByPrice ? (
          <Icon name="document-text-outline" size={18} color={styles.detail.color} />
        ) : null}
        <StatusBadge row={row} />
        {isByPrice ? null : price}
      </RowButton>
    </SwipeableJobRow>
  );
}

const timesOf = ({ startedAt, completedAt }: DayClosureJobRow): string =>
  startedAt
    ? [startedAt, completedAt]
        .filter((moment) => moment !== null)
        .map((moment) => timeOfDay(moment, resolveBusinessTz()))
        .join('–')
    : '';

function StatusBadge({ row: { paymentStatus, invoiced } }: Pick<Props, 'row'>) {
  const styles = useThemedStyles(makeStyles);
  if (paymentStatus === 'paid')
    return <Text style={[styles.badge, styles.paid]}>{t('dayClosure.paid')}</Text>;
  if (paymentStatus === 'processing') {
    return <Text style={[styles.badge, styles.processing]}>{t('dayClosure.processing')}</Text>;
  }
  return invoiced ? <Text style={[styles.badge, styles.invoiced]}>{t('dayClosure.invoiced')}</Text> : null;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      backgroundColor: colors.bgCard,
    },
    card: { borderWidth: 1, borderColor: colors.border, borderRadius: Radius.md },
    pressed: { opacity: 0.7 },
    texts: { flex: 1 },
    name: textStyles(colors).label,
    detail: textStyles(colors).hint,
    price: textStyles(colors).label,
    badge: boldText(12),
    paid: { color: colors.successText },
    processing: { color: colors.warningText },
    invoiced: { color: colors.primary },
  });
