/*
 * Fits a payment of the live feed to `BankFeedPaymentCard`. It adds the money and date formats,
 * looks up the payment's line in `feed`, and binds the payment to the callbacks, so the card
 * needn't pass it back. It holds no state: answers go to the parent.
 */
import { memo } from 'react';
import type { LiveFeed } from '../../../../supabase/functions/_shared/bank/types';
import type { FeedActionName, FeedActionOptions } from '../../connections/liveFeedData';
import type { FeedInvoice, FeedPayment } from '../../types';
import { BankFeedPaymentCard } from '../BankFeedPaymentCard';
import { canUndo, lineOf, toAllocation } from '../feedModel';
import { feedDate, feedMoney } from '../feedTexts';

interface Props {
  feed: LiveFeed;
  invoices: FeedInvoice[];
  payment: FeedPayment;
  variant: 'matched' | 'needsYes' | 'muted';
  highlight?: boolean;
  disabled: boolean;
  canPick?: boolean;
  onChange: (action: FeedActionName, payment: FeedPayment, options?: FeedActionOptions) => void;
  onConfirm: (payment: FeedPayment, invoiceId: string, remember: boolean) => void;
  onPick: (payment: FeedPayment) => void;
  onUndo: (payment: FeedPayment) => void;
}

/** A payment of the live feed. Memoised, as a feed can have hundreds. */
export const LivePaymentCard = memo(function FeedCard(props: Props) {
  const { feed, payment, variant, onChange, onConfirm, onPick, onUndo, ...card } = props;
  // Rejecting names the first of `invoiceIds`, which is undefined if the list is empty.
  const { id, currency, invoiceIds } = payment;
  // Even a matched card can lack an allocation, as `toAllocation` gives none for a line that paid
  // several invoices.
  const isMatched = variant === 'matched';
  return (
    <BankFeedPaymentCard
      {...card}
      payment={payment}
      variant={variant}
      money={(cents) => feedMoney(cents, currency)}
      dateLabel={feedDate}
      allocation={isMatched ? toAllocation(feed, id) : undefined}
      canRemember={variant === 'needsYes' && lineOf(feed, id)?.canRemember}
      onConfirm={(invoiceId, remember) => onConfirm(payment, invoiceId, remember)}
      onReject={() => onChange('reject', payment, { invoiceId: invoiceIds[0] })}
      onPick={() => onPick(payment)}
      onDismiss={() => onChange('dismiss', payment)}
      onRestore={() => onChange('restore', payment)}
      onUndo={isMatched && canUndo(feed, payment) ? () => onUndo(payment) : undefined}
    />
  );
});
