/*
 * Draws the sample's bank, counts, payments and invoices from the state that the tour holds. On
 * each render `asksOwner` and `isMatched` divide the payments into sections, and a payment that
 * fits neither goes to the last one. Answers on the cards call the functions of `sample`, and no
 * copy of the payments is kept here. Each part is registered with `places` under the name of its
 * step, and `isAt` decides whether it is highlighted.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t, type TextKey, tPlural } from '@/i18n/messages';
import { BankFeedPaymentCard } from '../../live/BankFeedPaymentCard';
import { asksOwner, isMatched } from '../../live/feedModel';
import { FeedCounts } from '../../live/ui/FeedCounts';
import type { FeedPayment } from '../../types';
import { SampleCard } from '../ui/SampleCard';
import { SAMPLE_INVOICE_IDS, SAMPLE_PAYMENT_IDS } from '../usSample';
import { checkedText, usDate, usMoney } from '../usTexts';
import { isNewPayer } from '../usModel';
import { NoticeButton } from './NoticeButton';
import type { StepId } from './steps';
import type { Tour } from './useTour';

/** The lines that some steps point at. */
const SHOWN_BY: Partial<Record<StepId, string>> = {
  matched: SAMPLE_PAYMENT_IDS.propertyGroup,
  needsYes: SAMPLE_PAYMENT_IDS.featured,
  else: SAMPLE_PAYMENT_IDS.stripe,
};

export function SampleFeed({ tour }: { tour: Tour }) {
  const texts = useTextStyles();
  const { sample, places, isAt } = tour;
  const { snapshot, counts, now } = sample;
  const { bank, payments, invoices, aliases, allocations } = snapshot;
  // Without this invoice the notification button is left out, and the hint about the next payment
  // gets an empty client name.
  const featured = invoices.find(({ id }) => id === SAMPLE_INVOICE_IDS.featured);
  // Kept in a variable because it decides whether the section appears at all and then fills it.
  const needsYes = payments.filter(asksOwner);

  // The props that the cards of all three sections share. A card is highlighted only when the tour
  // is at its section and `SHOWN_BY` names its payment, so at `matched` just the property group's
  // card stands out. The `featured` place belongs to the payment, not to a section, so it follows
  // the card when an answer moves it from one section to another.
  const cardOf = (payment: FeedPayment, section: StepId) => ({
    payment,
    invoices,
    money: usMoney,
    dateLabel: usDate,
    highlight: isAt(section) && SHOWN_BY[section] === payment.id,
    ref: payment.id === SAMPLE_PAYMENT_IDS.featured ? places.at('featured') : undefined,
  });
  // Ties a section's place and its marked title to the same step id. It is called as a plain
  // function on purpose of identity: a component defined in here would be a new type on every
  // render, and React would remount the cards and lose their state.
  const part = (id: StepId, title: TextKey, children: ReactNode) => (
    <View ref={places.at(id)} style={styles.part}>
      <SectionTitle label={t(title)} on={isAt(id)} />
      {children}
    </View>
  );

  // The cards that need a yes have `tour.runs` in their key, so a new run mounts them afresh and
  // drops any state they held, even for the same payment. Their section disappears when it is
  // empty, while the matched and remaining sections keep their titles. The button for the next
  // payment shows only between two events: after the featured payment is settled and before the
  // next one is shown.
  return (
    <>
      <SampleCard
        ref={places.at('bank')}
        highlight={isAt('bank')}
        title={bank.name}
        body={`${bank.accountLabel} ••${bank.mask}`}
      >
        <Text style={texts.hint}>{checkedText(bank.checkedAt, now.timeZoneId)}</Text>
        <View style={styles.line}>
          <Icon name="shield-checkmark" size={20} color={texts.body.color} />
          <Text style={[texts.hint, styles.filling]}>{t('bankFeed.bankCantMove')}</Text>
        </View>
      </SampleCard>
      <SampleCard ref={places.at('summary')} highlight={isAt('summary')} title={t('bankFeed.summaryTitle')}>
        <FeedCounts {...counts} />
        {counts.needsYes ? null : <Text style={texts.body}>{t('bankFeed.summaryAllClear')}</Text>}
      </SampleCard>
      {featured ? (
        <NoticeButton
          ref={places.at('notify')}
          highlight={isAt('notify')}
          notice={tour.notice}
          onPress={() => void tour.notice.send(featured)}
        />
      ) : null}

      {needsYes.length
        ? part(
            'needsYes',
            'bankFeed.sectionNeedsYes',
            needsYes.map((payment) => (
              <BankFeedPaymentCard
                {...cardOf(payment, 'needsYes')}
                key={`${payment.id} ${tour.runs}`}
                variant="needsYes"
                canRemember={isNewPayer(payment, aliases)}
                onConfirm={(invoiceId, remember) => sample.confirm(payment.id, invoiceId, remember)}
                onReject={() => sample.reject(payment.id)}
                onDismiss={() => sample.dismiss(payment.id)}
                onPick={() => tour.setPicking(payment)}
              />
            )),
          )
        : null}
      {part(
        'matched',
        'bankFeed.sectionMatched',
        payments.filter(isMatched).map((payment) => {
          // Only a confirmed allocation counts, and one with another status is passed over.
          // Undoing goes by the allocation's id rather than the payment's, so a matched payment
          // without a confirmed allocation gets a card with no undo handler.
          const allocation = allocations.find(
            ({ paymentId, status }) => paymentId === payment.id && status === 'confirmed',
          );
          return (
            <BankFeedPaymentCard
              {...cardOf(payment, 'matched')}
              key={payment.id}
              variant="matched"
              allocation={allocation}
              onUndo={allocation && (() => sample.undo(allocation.id))}
            />
          );
        }),
      )}
      {sample.featuredSettled && !sample.nextPaymentShown ? (
        <View style={styles.next}>
          <Button label={t('bankFeed.showNextPayment')} onPress={sample.showNextPayment} />
          <Text style={texts.hint}>{t('bankFeed.showNextHint', { client: featured?.clientName ?? '' })}</Text>
        </View>
      ) : null}
      {part(
        'else',
        'bankFeed.sectionElse',
        payments
          .filter((payment) => !isMatched(payment) && !asksOwner(payment))
          .map((payment) => (
            <BankFeedPaymentCard
              {...cardOf(payment, 'else')}
              key={payment.id}
              variant="muted"
              onRestore={() => sample.restore(payment.id)}
            />
          )),
      )}
      <SampleCard ref={places.at('closure')} highlight={isAt('closure')}>
        <View style={styles.line}>
          <View style={styles.filling}>
            <Text style={texts.label}>
              {counts.needsYes
                ? tPlural('bankFeed.closurePreview', counts.needsYes)
                : t('bankFeed.summaryAllClear')}
            </Text>
            <Text style={texts.hint}>{t('bankFeed.closurePreviewHint')}</Text>
          </View>
          <Icon name="chevron-forward" size={20} color={texts.hint.color} />
        </View>
      </SampleCard>
      <SectionTitle label={t('bankFeed.sectionInvoices')} />
      {invoices.map(({ id, clientName, number, status, amountMinor }) => (
        <View key={id} style={styles.line}>
          <View style={styles.filling}>
            <Text style={texts.label}>{clientName}</Text>
            <Text style={texts.hint}>
              #{number} · {t(status === 'paid' ? 'bankFeed.paid' : 'bankFeed.unpaid')}
            </Text>
          </View>
          <Text style={status === 'paid' ? texts.quiet : texts.label}>{usMoney(amountMinor)}</Text>
        </View>
      ))}
    </>
  );
}

/** `on` while the tour is about the section. */
function SectionTitle({ label, on }: { label: string; on?: boolean }) {
  // Not called `styles`, because that name is the sheet below that doesn't depend on the theme.
  // The title of the invoices passes no `on`, so it is never marked.
  const themed = useThemedStyles(makeStyles);
  return (
    <Text role="heading" style={[themed.title, on && themed.on]}>
      {label}
    </Text>
  );
}

/**
 * Layout without colors, so it can be created once for the module instead of per theme.
 */
const styles = StyleSheet.create({
  part: { gap: Spacing.sm },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  filling: { flex: 1 },
  next: { gap: Spacing.xs },
});

/**
 * `on` is laid over `title`, so its color replaces the label's. On iOS a text's background keeps
 * square corners unless `overflow` is hidden.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: textStyles(colors).label,
    on: {
      paddingHorizontal: Spacing.sm,
      paddingVertical: Spacing.xs,
      borderRadius: Radius.sm,
      overflow: 'hidden',
      color: colors.primary,
      backgroundColor: colors.infoBg,
    },
  });
