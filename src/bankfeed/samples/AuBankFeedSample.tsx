import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import { Button } from '@/app/ui/Button';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { BankFeedPaymentCard } from '../live/BankFeedPaymentCard';
import { asksOwner } from '../live/feedModel';
import { feedDate, feedMoney } from '../live/feedTexts';
import { Fold } from '../live/ui/Fold';
import type { FeedPayment } from '../types';
import {
  type AuSample,
  confirmSample,
  connectSample,
  createSample,
  disconnectSample,
  importLaterSample,
  reviewSample,
  SAMPLE_BANK_NAME,
  undoSample,
} from './auModel';
import { sampleInvoice, samplePayment } from './sampleRecords';
import { SampleCard } from './ui/SampleCard';
import { SampleConnection } from './ui/SampleConnection';
import { SampleWhoPaid } from './ui/SampleWhoPaid';

const money = (cents: number) => feedMoney(cents, 'AUD');

/** Lets an owner in Australia try the bank feed on made-up payments. Leaving the screen ends the sample. */
export function AuBankFeedSample() {
  useLanguage();
  const texts = useTextStyles();
  const { bgCanvas } = useTheme();
  const [sample, setSample] = useState(createSample);
  const [picking, setPicking] = useState<FeedPayment | null>(null);
  const [showsEarlier, setShowsEarlier] = useState(false);
  const { connected, imported, laterImported, matches } = sample;

  const change = (edit: (next: AuSample) => void) => setSample((current) => changedBy(edit, current));

  function reset(): void {
    setSample(createSample());
    setPicking(null);
    setShowsEarlier(false);
  }

  const confirm = ({ id }: FeedPayment, invoiceId: string, remember: boolean) =>
    change((next) => confirmSample(next, id, invoiceId, remember));

  const invoices = sample.invoices.map(({ id, number, clientId, clientName, cents, createdDate, paidBy }) =>
    sampleInvoice({
      id,
      number,
      clientId,
      clientName,
      cents,
      currency: 'AUD',
      issuedAt: createdDate,
      isPaid: paidBy !== null,
    }),
  );
  const lines = linesOf(sample);
  const matched = lines.filter(({ id }) => matches[id]);
  const asking = lines.filter(asksOwner);
  const earlierIds = sample.transactions.filter(({ historic }) => historic).map(({ id }) => id);
  const needsYou = asking.filter(({ id }) => !earlierIds.includes(id));
  const earlier = asking.filter(({ id }) => earlierIds.includes(id));
  const others = lines.filter((payment) => !matches[payment.id] && !asksOwner(payment));

  function card(payment: FeedPayment) {
    const { id, reason } = payment;
    const match = matches[id];
    const review = (kind: 'reject' | 'dismiss' | 'restore') => change((next) => reviewSample(next, id, kind));
    return (
      <BankFeedPaymentCard
        key={id}
        payment={payment}
        invoices={invoices}
        money={money}
        dateLabel={feedDate}
        variant={match ? 'matched' : asksOwner(payment) ? 'needsYes' : 'muted'}
        allocation={
          match && {
            id,
            paymentId: id,
            invoiceId: match.invoiceId,
            status: 'confirmed',
            createdAt: '',
            reason,
            auto: match.automatic,
          }
        }
        canRemember={asksOwner(payment)}
        onConfirm={(invoiceId, remember) => confirm(payment, invoiceId, remember)}
        onPick={() => setPicking(payment)}
        onReject={() => review('reject')}
        onDismiss={() => review('dismiss')}
        onRestore={() => review('restore')}
        onUndo={match && (() => change((next) => undoSample(next, id)))}
      />
    );
  }

  return (
    <View style={[styles.screen, { backgroundColor: bgCanvas }]}>
      <AppHeader showBack title={t('bankFeed.title')} />
      <ScrollView contentContainerStyle={styles.body}>
        <SampleCard
          badge={t('auBankSample.badge')}
          title={t('auBankSample.title')}
          body={t('auBankSample.notice')}
        >
          {imported ? <Button variant="quiet" label={t('auBankSample.reset')} onPress={reset} /> : null}
        </SampleCard>
        <SampleConnection
          isConnected={connected}
          count={lines.length}
          onConnect={() => change((next) => connectSample(next, SAMPLE_BANK_NAME))}
          onDisconnect={() => change(disconnectSample)}
        />
        {imported ? (
          <>
            <SampleCard
              isAnnounced
              title={t('auBankSample.summary', {
                amount: money(matched.reduce((sum, { amountMinor }) => sum + amountMinor, 0)),
                count: matched.length,
              })}
              body={t('auBankSample.summaryBody')}
            />
            {needsYou.length ? (
              <Section title={t('bankFeed.sectionNeedsYou')}>{needsYou.map(card)}</Section>
            ) : null}
            {matched.length ? (
              <Section title={t('bankFeed.sectionMatched')}>{matched.map(card)}</Section>
            ) : null}
            <SampleCard title={t('auBankSample.nextTitle')} body={t('auBankSample.nextBody')}>
              <Button
                label={t(laterImported ? 'auBankSample.nextImported' : 'auBankSample.next')}
                disabled={!connected || !matches.ambiguous || laterImported}
                onPress={() => change(importLaterSample)}
              />
            </SampleCard>
            {earlier.length ? (
              <Fold
                label={t('bankFeed.sectionEarlier')}
                isOpen={showsEarlier}
                onToggle={() => setShowsEarlier(!showsEarlier)}
              >
                <Text style={texts.hint}>{t('auBankSample.historyBody')}</Text>
                {earlier.map(card)}
              </Fold>
            ) : null}
            {others.length ? <Section title={t('bankFeed.sectionElse')}>{others.map(card)}</Section> : null}
          </>
        ) : null}
      </ScrollView>
      <SampleWhoPaid
        remembers
        payment={picking}
        invoices={invoices}
        money={money}
        badge={t('auBankSample.badge')}
        confirmLabel={t('auBankSample.confirm')}
        onConfirm={confirm}
        onClose={() => setPicking(null)}
      />
    </View>
  );
}

function changedBy(edit: (next: AuSample) => void, current: AuSample): AuSample {
  const next = structuredClone(current);
  try {
    edit(next);
    return next;
  } catch {
    return current; // for example after a second tap on the same answer
  }
}

const linesOf = ({ transactions, matches, verdicts }: AuSample): FeedPayment[] =>
  transactions.map(({ id, description, amountCents, date, action, reason }) =>
    samplePayment({
      id,
      description: description ?? '',
      amountMinor: amountCents,
      currency: 'AUD',
      date,
      action,
      reason,
      invoiceIds: matches[id] ? [matches[id].invoiceId] : (verdicts[id]?.invoiceIds ?? []),
    }),
  );

const styles = StyleSheet.create({
  screen: { flex: 1 },
  body: { gap: Spacing.md, padding: Spacing.md, paddingBottom: Spacing.xl },
});
