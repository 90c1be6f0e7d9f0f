/*
 * Shows bank payments in groups, from a focused payment and open questions at the top to muted
 * lines at the bottom. Data comes down from `useBankFeedLive`; answers go from the cards through
 * `useFeedAnswers` to its `act`, and `onChanged` tells the screen around. The picker for who paid
 * ends in the same `confirm`. While one answer is on its way, `live.busy` disables the buttons of
 * the cards. A payment shown on top is taken out of its own group, so it isn't drawn twice.
 */
import { useDeferredValue, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { Spacing } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import type { FeedPayment } from '../types';
import { asksOwner, canUndo, isMatched, parseFeedFocus } from './feedModel';
import { LivePaymentCard } from './ui/LivePaymentCard';
import { FeedSummary } from './ui/FeedSummary';
import { FeedWait } from './ui/FeedWait';
import { Fold } from './ui/Fold';
import { useBankFeedLive } from './useBankFeedLive';
import { useAskOnce, useFeedAnswers } from './useFeedAnswers';
import { useWhoPaid } from './whoPaid/useWhoPaid';

interface Props {
  /** Each new value reloads the feed. */
  reloadKey: number;
  /** The owner's answer to a payment was stored, or may have been. */
  onChanged?: () => void;
  /** The id of a payment to show first, or "undo:" and an id to offer undoing its match. */
  focus?: string;
  /** Matched payments are folded away. */
  matchedAsDetails?: boolean;
}

/** The payments that the linked banks report, grouped by what they need. The screen around the feed scrolls. */
export function LiveBankFeed({ reloadKey, onChanged, focus, matchedAsDetails = false }: Props) {
  useLanguage();
  const texts = useTextStyles();
  const live = useBankFeedLive(reloadKey, onChanged, focus);
  const { feed, payments, invoices, needsYou, earlier } = live;
  // Deferred, as these can be hundreds: the payments that need the owner render first.
  const others = useDeferredValue(live.others, []);
  const [showsMatched, setShowsMatched] = useState(false);
  const [showsEarlier, setShowsEarlier] = useState(false);

  const { change, confirm, undo } = useFeedAnswers(live.act, onChanged);

  const target = parseFeedFocus(focus);
  // Looked up among the loaded payments, so it can be undefined because the payment is gone or
  // because a load hasn't brought it yet. `live.isLoading` tells these apart before the message
  // below is shown.
  const focused = target ? payments.find(({ id }) => id === target.id) : undefined;
  // `act` ignores an undo while another answer is being sent. So the owner is asked about the undo only after that.
  const canAskToUndo = !!focused && isMatched(focused) && canUndo(feed, focused) && !live.busy;
  // The focus text is the key under which the question counts as asked. A focus without "undo:"
  // passes undefined, so nothing is asked for it.
  useAskOnce(target?.undo ? focus : undefined, canAskToUndo, () => focused && void undo(focused));

  const whoPaid = useWhoPaid({
    feed,
    invoices,
    isBusy: !!live.busy,
    confirm: (...answer) => void confirm(...answer),
  });

  // The promises are dropped with `void`: the cards don't wait for an answer but learn of it
  // through the next render, from the feed and the disabled state.
  const onChange = useStableCallback((...answer: Parameters<typeof change>) => void change(...answer));
  const onConfirm = useStableCallback((...answer: Parameters<typeof confirm>) => void confirm(...answer));
  const onPick = useStableCallback(whoPaid.openPicker);
  const onUndo = useStableCallback((payment: FeedPayment) => void undo(payment));

  // A failure takes over the screen just while there is no feed. Once one has loaded, a failed
  // reload leaves it in place.
  if (!feed) {
    // The key remounts the wait for a new `reloadKey`, so time spent waiting for an older load
    // isn't counted against the new one.
    if (!live.failed) return <FeedWait key={reloadKey} onRetry={() => void live.reload()} />;
    return <LoadFailed message={t('bankFeed.liveLoadFailed')} onRetry={() => void live.reload()} />;
  }

  const isBusy = !!live.busy;
  const shared = { feed, invoices, onChange, onConfirm, onPick, onUndo };
  const needsYesCard = (payment: FeedPayment) => (
    <LivePaymentCard
      {...shared}
      key={payment.id}
      payment={payment}
      variant="needsYes"
      disabled={isBusy}
      canPick={whoPaid.canPick(payment)}
    />
  );
  const matchedCard = (payment: FeedPayment, highlight: boolean) => (
    <LivePaymentCard
      {...shared}
      key={payment.id}
      payment={payment}
      variant="matched"
      highlight={highlight}
      disabled={isBusy}
    />
  );

  // A reversed match is still a match, so it keeps the matched card and its Undo, but it goes into
  // a highlighted group of its own. Of settled lines with the reasons payer, reversed and unique,
  // `reversed` gets one and `matched` two.
  const settled = payments.filter(isMatched);
  const reversed = settled.filter(({ reason }) => reason === 'reversed');
  const matched = settled.filter(({ reason }) => reason !== 'reversed');
  // Compares objects, not ids, so the groups must hold the very objects of `payments`; a copy
  // would appear both on top and in its group. Without a focus it is false for each payment, and
  // `rest` removes nothing.
  const isFocused = (payment: FeedPayment) => payment === focused;
  const rest = (list: FeedPayment[]) => list.filter((payment) => !isFocused(payment));
  const matchedCards = rest(matched).map((payment) => matchedCard(payment, false));

  // A focused payment moves to the top if it asks the owner or is in `matched`. Another one stays
  // in its group, and isn't called gone, as it was found.
  return (
    <View style={styles.feed}>
      {target && !focused && !live.isLoading ? (
        <Text style={texts.quiet}>{t('phase7.focusGone')}</Text>
      ) : null}
      {focused && (asksOwner(focused) || matched.includes(focused)) ? (
        <Section title={t('phase7.focusPayment')}>
          {asksOwner(focused) ? needsYesCard(focused) : matchedCard(focused, true)}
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
            <LivePaymentCard
              {...shared}
              key={payment.id}
              payment={payment}
              variant="muted"
              // Only these cards have a button to disable.
              disabled={isBusy && payment.reason === 'not_an_invoice'}
            />
          ))}
        </Section>
      ) : null}
      {whoPaid.sheet}
    </View>
  );
}

const styles = StyleSheet.create({ feed: { gap: Spacing.md } });
