/*
 * Draws single rows of the list in which the owner picks the invoices of a bank payment, and the
 * running total that goes with them. Nothing here holds state: rows and total read the same answer
 * and choices, and a press hands only the changed fields to `onChange`. Gaps, blocked rows and the
 * selected sum come from the helpers in `choices`, so what a row allows and what the total says
 * stay in step.
 */
import { StyleSheet, Text } from 'react-native';
import { MAX_SPLIT } from '../../../../supabase/functions/_shared/bank/differences';
import { textStyles } from '@/app/ui/textStyles';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { FeedInvoice } from '../../types';
import { feedDate, feedMoney } from '../feedTexts';
import { fitsPayer, gapOf, splitOf, tickedOf } from './choices';
import { InvoiceChoice } from './InvoiceChoice';
import type { PickerProps } from './WhoPaidPicker';

type RowProps = PickerProps & { invoice: FeedInvoice };

/** An invoice that the payment may have paid by itself. */
export function OfferedInvoice({ answer, choices, onChange, invoice }: RowProps) {
  const { payment, pickedId } = answer;
  const details = invoice.issuedAt ? [t('bankFeed.issuedOn', { date: feedDate(invoice.issuedAt) })] : [];
  // Positive if too much was paid. 8000 for a face amount of 10000 gives -2000, shown as $100.00 ·
  // $20.00 short, while a payment equal to `amountMinor` gives 0 even if the face amount is lower.
  const gap = gapOf(payment.amountMinor, invoice);
  if (gap !== 0) {
    const amount = feedMoney(Math.abs(gap), payment.currency);
    const difference = t(gap < 0 ? 'bankFeed.differsShort' : 'bankFeed.differsOver', { amount });
    details.push(`${feedMoney(invoice.faceMinor, invoice.currency)} · ${difference}`);
  }
  return (
    <InvoiceChoice
      invoice={invoice}
      details={details}
      isChosen={invoice.id === pickedId}
      onPress={() =>
        onChange({ pickedId: invoice.id, remembers: choices.canRemember && fitsPayer(choices, invoice) })
      }
    />
  );
}

/** An invoice that the payment may have paid together with others. */
export function SplittableInvoice({ answer, choices, onChange, invoice }: RowProps) {
  const { tickedIds } = answer;
  const { id, clientId, faceMinor, currency } = invoice;
  // A tick whose invoice has left `splittable` is skipped, so this is the earliest tick that still
  // counts. Its client is the one the other rows are compared with. With nothing ticked, no row
  // counts as another client's.
  const [first] = tickedOf(answer, choices);
  const isTicked = tickedIds.includes(id);
  const isOthers = first !== undefined && first.clientId !== clientId;
  return (
    <InvoiceChoice
      isOneOfSeveral
      invoice={invoice}
      details={[isOthers ? t('bankFeed.splitOtherClient') : feedMoney(faceMinor, currency)]}
      isChosen={isTicked}
      disabled={splitOf(answer, choices).blocked.includes(id)}
      onPress={() =>
        onChange({ tickedIds: isTicked ? tickedIds.filter((other) => other !== id) : [...tickedIds, id] })
      }
    />
  );
}

export function SplitTotal({ answer, choices }: PickerProps) {
  const styles = useThemedStyles(makeStyles);
  const { amountMinor, currency } = answer.payment;
  const { total, ready } = splitOf(answer, choices);
  // The limit is explained only while the sum is still wrong: six invoices of 5000 make 30000,
  // which leaves a payment of 35000 unfinished.
  const isFull = tickedOf(answer, choices).length >= MAX_SPLIT;
  return (
    <>
      <Text style={[styles.total, ready && styles.ready]}>
        {t('bankFeed.splitTotal', {
          selected: feedMoney(total, currency),
          amount: feedMoney(amountMinor, currency),
        })}
      </Text>
      {isFull && !ready ? (
        <Text style={styles.full}>{t('bankFeed.splitFull', { limit: MAX_SPLIT })}</Text>
      ) : null}
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    total: textStyles(colors).label,
    ready: { color: colors.successText },
    full: textStyles(colors).hint,
  });
