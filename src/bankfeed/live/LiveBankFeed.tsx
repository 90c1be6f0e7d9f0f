import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import type { FeedPayment } from '../types';
import { BankFeedPaymentCard } from './BankFeedPaymentCard';
import { asks, isMatched, parseFeedFocus, toAllocation } from './feedModel';
import { feedDate, feedMoney } from './feedTexts';
import { FeedSummary } from './ui/FeedSummary';
import { FeedWait } from './ui/FeedWait';
import { Fold } from './ui/Fold';
import { useBankFeedLive } from './useBankFeedLive';
import { useAskOnce, useFeedAnswers } from './useFeedAnswers';
import { useWhoPaid } from './whoPaid/useWhoPaid';

interface Props {
  /** Each new value reloads the feed. */
  reloadKey: number;
  /** The owner's answer to a payment was taken. */
  onChanged?: () => void;
  /** The id of a payment to show first, or "undo:" and an id to offer undoing its match. */
  focus?: string;
  /** Matched payments are folded away. */
  matchedAsDetails?: boolean;
}

/** The payments that the linked banks report, by what they need. It scrolls with the screen around it. */
export function LiveBankFeed({ reloadKey, onChanged, focus, matchedAsDetails = false }: Props) {
  useLanguage();
  const texts = useTextStyles();
  const live = useBankFeedLive(reloadKey);
  const { feed, payments, invoices, needsYou, earlier } = live;
  const [showsMatched, setShowsMatched] = useState(false);
  const [showsEarlier, setShowsEarlier] = useState(false);

  const { change, confirm, undo } = useFeedAnswers(live.act, onChanged);

  const lines = new Map(feed?.transactions.map((line) => [line.id, line]));
  const canUndo = ({ id }: FeedPayment) => lines.get(id)?.undoable !== false;

  const target = parseFeedFocus(focus);
  const focused = target ? payments.find(({ id }) => id === target.id) : undefined;
  // While an answer is on its way another would be refused, so the question waits.
  const canAskToUndo = !!focused && isMatched(focused) && canUndo(focused) && !live.busy;
  useAskOnce(target?.undo ? focus : undefined, canAskToUndo, () => focused && void undo(focused));

  const whoPaid = useWhoPaid({
    feed,
    invoices,
    isBusy: !!live.busy,
    confirm: (...answer) => void confirm(...answer),
  });

  if (!feed) {
    if (!live.failed) return <FeedWait key={reloadKey} onRetry={() => void live.reload()} />;
    return <LoadFailed message={t('bankFeed.liveLoadFailed')} onRetry={() => void live.reload()} />;
  }

  const shared = (payment: FeedPayment) => ({
    payment,
    invoices,
    money: (cents: number) => feedMoney(cents, payment.currency),
    dateLabel: feedDate,
    disabled: !!live.busy,
  });
  const needsYesCard = (payment: FeedPayment) => (
    <BankFeedPaymentCard
      {...shared(payment)}
      key={payment.id}
      variant="needsYes"
      canRemember={lines.get(payment.id)?.canRemember}
      canPick={whoPaid.canPick(payment)}
      onConfirm={(invoiceId, remember) => void confirm(payment, invoiceId, remember)}
      onReject={() => void change('reject', payment, { invoiceId: payment.invoiceIds[0] })}
      onPick={() => whoPaid.openPicker(payment)}
      onDismiss={() => void change('dismiss', payment)}
    />
  );
  const matchedCard = (payment: FeedPayment, highlight: boolean) => (
    <BankFeedPaymentCard
      {...shared(payment)}
      key={payment.id}
      variant="matched"
      highlight={highlight}
      allocation={toAllocation(feed, payment.id)}
      onUndo={canUndo(payment) ? () => void undo(payment) : undefined}
    />
  );

  const settled = payments.filter(isMatched);
  const reversed = settled.filter(({ reason }) => reason === 'reversed');
  const matched = settled.filter(({ reason }) => reason !== 'reversed');
  const others = payments.filter((payment) => !isMatched(payment) && !asks(payment));
  const isFocused = (payment: FeedPayment) => payment === focused;
  const rest = (list: FeedPayment[]) => list.filter((payment) => !isFocused(payment));
  const matchedCards = rest(matched).map((payment) => matchedCard(payment, false));

  return (
    <View style={styles.feed}>
      {target && !focused ? <Text style={texts.quiet}>{t('phase7.focusGone')}</Text> : null}
      {focused && (asks(focused) || matched.includes(focused)) ? (
        <Section title={t('phase7.focusPayment')}>
          {asks(focused) ? needsYesCard(focused) : matchedCard(focused, true)}
        </Section>
      ) : null}
      {needsYou.length > 0 ? (
        <Section title={t('bankFeed.sectionNeedsYou')}>
          {feed.autoSettle ? <Text style={texts.hint}>{t('bankFeed.needsYouHint')}</Text> : null}
          {rest(needsYou).map(needsYesCard)}
        </Section>
      ) : null}
      <FeedSummary feed={feed} counts={live.counts} />
      {reversed.length > 0 ? (
        <Section title={t('bankFeed.sectionReversed')}>
          {reversed.map((payment) => matchedCard(payment, true))}
        </Section>
      ) : null}
      {feed.autoUnseen ? (
        <Text style={texts.quiet}>{tPlural('bankFeed.autoSinceLastLook', feed.autoUnseen)}</Text>
      ) : null}
      {matched.length > 0 && matchedAsDetails ? (
        <Fold
          label={t('phase7.matchedDetails')}
          isOpen={showsMatched}
          onToggle={() => setShowsMatched(!showsMatched)}
        >
          {matchedCards}
        </Fold>
      ) : null}
      {matched.length > 0 && !matchedAsDetails ? (
        <Section title={t('bankFeed.sectionMatched')}>{matchedCards}</Section>
      ) : null}
      {earlier.length > 0 ? (
        <Fold
          label={tPlural('bankFeed.earlierToggle', earlier.length)}
          isOpen={showsEarlier || earlier.some(isFocused)}
          onToggle={() => setShowsEarlier(!showsEarlier)}
        >
          <Section title={t('bankFeed.sectionEarlier')}>
            <Text style={texts.hint}>{t('bankFeed.earlierHint')}</Text>
            {rest(earlier).map(needsYesCard)}
          </Section>
        </Fold>
      ) : null}
      {others.length > 0 ? (
        <Section title={t('bankFeed.sectionElse')}>
          {others.map((payment) => (
            <BankFeedPaymentCard
              {...shared(payment)}
              key={payment.id}
              variant="muted"
              onRestore={() => void change('restore', payment)}
            />
          ))}
        </Section>
      ) : null}
      {whoPaid.sheet}
    </View>
  );
}

const styles = StyleSheet.create({ feed: { gap: Spacing.md } });
