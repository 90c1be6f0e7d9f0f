/*
 * Offers the invoices that a payment may have paid, either for a single pick or for ticking
 * several. Both lists are controlled by their caller: the pick or the ticks arrive in `answer`,
 * and a press reports a change through `onChange` and shows only once new props come back. The
 * single pick explains amounts that differ, while the ticking list compares clients and ends with
 * the sum selected so far.
 */
import { StyleSheet, Text } from 'react-native';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { successText } from '@/app/ui/tones';
import { t, type TextKey } from '@/i18n/messages';
import type { MatchReason } from '../../../../supabase/functions/_shared/bank/types';
import type { FeedInvoice } from '../../types';
import { feedDate, feedMoney } from '../feedTexts';
import { canSplit, fitsPayer, gapOf, splitOf, tickedOf } from './choices';
import { InvoiceChoice } from './InvoiceChoice';
import type { PickerProps } from './WhoPaidPicker';

/**
 * A reason without an entry falls back to `bankFeed.pickHint`, so a new `MatchReason` still
 * compiles and shows a hint.
 */
const HINTS: Partial<Record<MatchReason, TextKey>> = {
  difference: 'bankFeed.pickHintDifference',
  several: 'bankFeed.reasonSeveral',
  other_client: 'bankFeed.reasonOtherClient',
};

/**
 * Each press sets `remembers` anew together with `pickedId`, so a switch turned off earlier can
 * come on again with the next pick. It goes off if the payer is known to pay for other clients
 * only, or can't be remembered.
 */
export function OneInvoice({ answer, choices, onChange }: PickerProps) {
  const texts = useTextStyles();
  const { payment, pickedId } = answer;

  function detailsOf(invoice: FeedInvoice): string[] {
    const details = invoice.issuedAt ? [t('bankFeed.issuedOn', { date: feedDate(invoice.issuedAt) })] : [];
    // 11000 for a face amount of 10000 gives 1000 and is worded as over. The sign only selects the
    // text, which is why the amount is formatted without it.
    const gap = gapOf(payment.amountMinor, invoice);
    if (gap === 0) return details;
    const amount = feedMoney(Math.abs(gap), payment.currency);
    const difference = t(gap < 0 ? 'bankFeed.differsShort' : 'bankFeed.differsOver', { amount });
    return [...details, `${feedMoney(invoice.faceMinor, invoice.currency)} · ${difference}`];
  }

  return (
    <>
      <Text style={texts.hint}>{t(HINTS[payment.reason] ?? 'bankFeed.pickHint')}</Text>
      {choices.offered.length ? null : <Text style={texts.quiet}>{t('bankFeed.noneFit')}</Text>}
      {choices.offered.map((invoice) => (
        <InvoiceChoice
          key={invoice.id}
          invoice={invoice}
          details={detailsOf(invoice)}
          isChosen={invoice.id === pickedId}
          onPress={() =>
            onChange({
              pickedId: invoice.id,
              remembers: choices.canRemember && fitsPayer(choices, invoice),
            })
          }
        />
      ))}
    </>
  );
}

export function SeveralInvoices({ answer, choices, onChange }: PickerProps) {
  const { payment, tickedIds } = answer;
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  const { total, ready, blocked } = splitOf(answer, choices);
  // The earliest tick that is still in `splittable` sets the client. Undefined while no tick
  // counts, and then each row shows its amount.
  const clientId = tickedOf(answer, choices)[0]?.clientId;
  return (
    <>
      <Text style={texts.hint}>{t('bankFeed.splitHint')}</Text>
      {canSplit(choices.splittable) ? null : <Text style={texts.quiet}>{t('bankFeed.splitNone')}</Text>}
      {choices.splittable.map((invoice) => {
        const { id } = invoice;
        // Unticking drops the id and ticking appends it, so `tickedIds` keeps the order on which
        // the choice of the client rests.
        const isTicked = tickedIds.includes(id);
        const isOthers = clientId !== undefined && invoice.clientId !== clientId;
        return (
          <InvoiceChoice
            key={id}
            isOneOfSeveral
            invoice={invoice}
            details={[
              isOthers ? t('bankFeed.splitOtherClient') : feedMoney(invoice.amountMinor, invoice.currency),
            ]}
            isChosen={isTicked}
            disabled={blocked.includes(id)}
            onPress={() =>
              onChange({
                tickedIds: isTicked ? tickedIds.filter((other) => other !== id) : [...tickedIds, id],
              })
            }
          />
        );
      })}
      <Text style={[styles.total, ready && styles.ready]}>
        {t('bankFeed.splitTotal', {
          selected: feedMoney(total, payment.currency),
          amount: feedMoney(payment.amountMinor, payment.currency),
        })}
      </Text>
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({ total: textStyles(colors).label, ready: { color: successText(colors) } });
