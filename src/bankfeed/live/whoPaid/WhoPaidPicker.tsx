/*
 * Lays out the whole question as one scrolling list: the payment and the hints on top, the
 * invoices as rows, then the switches and the confirm buttons. `isSplit` selects one of two modes
 * and changes the data, the row component, the total and the confirm part together. The answer
 * lives with the caller; rows, switches and confirm parts work from the same props and report back
 * through `onChange` or `onConfirm`.
 */
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import type { MatchReason } from '../../../../supabase/functions/_shared/bank/types';
import { feedMoney } from '../feedTexts';
import { type WhoPaidAnswer, canSplit, type WhoPaidChoices, gapOf, isOtherPayers, pickedOf } from './choices';
import { ConfirmOne, ConfirmSeveral } from './Confirm';
import { OfferedInvoice, SplitTotal, SplittableInvoice } from './InvoiceRows';
import { payersText } from './payersText';
import type { WhoPaidExtra } from './useWhoPaid';

export interface PickerProps {
  answer: WhoPaidAnswer;
  choices: WhoPaidChoices;
  isBusy: boolean;
  /**
   * Pass all fields that change together in one call. `useWhoPaid` spreads the change over the
   * answer of the current render, so a second call in the same event would undo the first.
   */
  onChange: (change: Partial<WhoPaidAnswer>) => void;
  /**
   * For several invoices, `extra.invoiceIds` lists them all and `invoiceId` is the first of them.
   */
  onConfirm: (invoiceId: string, remember: boolean, extra?: WhoPaidExtra) => void;
}

const HINTS: Partial<Record<MatchReason, TextKey>> = {
  difference: 'bankFeed.pickHintDifference',
  several: 'bankFeed.reasonSeveral',
  other_client: 'bankFeed.reasonOtherClient',
};

/** Asks which invoice the payment paid, or which invoices of one client. If the amounts differ, also asks why. */
export function WhoPaidPicker({ onClose, ...props }: PickerProps & { onClose: () => void }) {
  const { answer, choices, onChange } = props;
  const { payment, isSplit, remembers } = answer;
  const texts = useTextStyles();
  // Turning the split on leaves `pickedId` as it was. It must be ignored here, or a pick that is
  // no longer on screen could hide the switch for remembering the payer.
  const picked = isSplit ? undefined : pickedOf(answer, choices);
  // An exact payment of an invoice outside the payer's known clients may be confirmed but not
  // remembered, so the switch goes. The row's press has already set `remembers` to false for such
  // a pick.
  const canRemember = choices.canRemember && !(picked && isOtherPayers(payment.amountMinor, picked, choices));
  const Row = isSplit ? SplittableInvoice : OfferedInvoice;
  // Also true for an empty list. For a payment of 5000 with offers of 5000 and 10000 it is false,
  // and `hint` then stays empty unless the reason has its own text.
  const isExact = choices.offered.every((invoice) => gapOf(payment.amountMinor, invoice) === 0);
  const hint = isSplit ? 'bankFeed.splitHint' : (HINTS[payment.reason] ?? (isExact && 'bankFeed.pickHint'));
  return (
    <FlatList
      data={isSplit ? choices.splittable : choices.offered}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => <Row {...props} invoice={item} />}
      contentContainerStyle={styles.list}
      ListHeaderComponent={
        <View style={styles.part}>
          <Text style={texts.body}>
            {payment.description} · {feedMoney(payment.amountMinor, payment.currency)}
          </Text>
          {choices.payerClients.length ? (
            <Text style={texts.hint}>{t('bankFeed.usuallyPaysFor', { client: payersText(choices) })}</Text>
          ) : null}
          {hint ? <Text style={texts.hint}>{t(hint)}</Text> : null}
          {isSplit && !canSplit(choices.splittable) ? (
            <Text style={texts.quiet}>{t('bankFeed.splitNone')}</Text>
          ) : null}
          {isSplit || choices.offered.length ? null : (
            <Text style={texts.quiet}>{t('bankFeed.noneFit')}</Text>
          )}
        </View>
      }
      ListFooterComponent={
        <View style={styles.part}>
          {isSplit ? <SplitTotal {...props} /> : null}
          {canSplit(choices.splittable) ? (
            <SwitchRow
              title={t('bankFeed.splitToggle')}
              value={isSplit}
              onChange={(next) => onChange({ isSplit: next, tickedIds: [] })}
            />
          ) : null}
          {canRemember ? (
            <SwitchRow
              title={t('bankFeed.rememberPayer')}
              value={remembers}
              onChange={(next) => onChange({ remembers: next })}
            />
          ) : null}
          {isSplit ? <ConfirmSeveral {...props} /> : <ConfirmOne {...props} />}
          <Button variant="quiet" label={t('common.cancel')} onPress={onClose} />
        </View>
      }
    />
  );
}

const GAP = Spacing.sm + Spacing.xs;
const styles = StyleSheet.create({ list: { gap: GAP }, part: { gap: GAP } });
