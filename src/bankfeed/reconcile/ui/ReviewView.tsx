import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, useTheme } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t, tPlural } from '@/i18n/messages';
import type { StatementCredit, StatementFileRead } from '../../../../supabase/functions/_shared/bank/types';
import { fileReadText, invoiceLabel, MATCH_REASONS } from '../reviewTexts';
import type { ReconcileFlow } from '../useReconcileFlow';
import { Card } from './Card';
import { CreditLine } from './CreditLine';
import { MarkRow } from './MarkRow';
import { ReviewCard } from './ReviewCard';

interface Props {
  flow: ReconcileFlow;
}

/** What was found in the statement, for the owner to tick and confirm. */
export function ReviewView({ flow }: Props) {
  const { errorMsg, truncated, fileRead, review, confirmCount } = flow;
  const texts = useTextStyles();
  return (
    <>
      <ScrollView contentContainerStyle={styles.list}>
        <InlineError message={errorMsg} />
        {truncated ? <Text style={texts.hint}>{t('invoices.reconcileTruncated')}</Text> : null}
        {fileRead ? <FileCheck fileRead={fileRead} /> : null}
        <SureMatches flow={flow} />
        {review.length ? (
          <Section title={t('invoices.reconcileNeedsLookCount', { count: review.length })}>
            {review.map((row, index) => (
              <ReviewCard key={row.credit.fingerprint} flow={flow} index={index} row={row} />
            ))}
          </Section>
        ) : null}
        <EverythingElse flow={flow} />
      </ScrollView>
      <Button
        label={
          confirmCount
            ? t('invoices.reconcileMarkCountPaid', { count: confirmCount })
            : t('invoices.reconcileNothingSelected')
        }
        disabled={!confirmCount}
        onPress={() => void flow.confirm()}
        style={styles.confirm}
      />
    </>
  );
}

function FileCheck({ fileRead }: { fileRead: StatementFileRead }) {
  const texts = useTextStyles();
  const colors = useTheme();
  const { check, skipped } = fileRead;
  const text = fileReadText(fileRead);
  if (check !== 'suspect') {
    const color = check === 'verified' ? colors.textSecondary : colors.warningText;
    return <Text style={[texts.hint, { color }]}>{text}</Text>;
  }
  const { color, backgroundColor } = toneColors(colors, 'danger');
  return (
    <View role="alert" style={[styles.box, { backgroundColor }]}>
      <Text style={[texts.body, { color }]}>{text}</Text>
      {skipped ? (
        <Text style={[texts.body, { color }]}>{tPlural('invoices.reconcileFileSkipped', skipped)}</Text>
      ) : null}
    </View>
  );
}

function SureMatches({ flow: { matched, invoiceIndex, toggleMatched } }: Props) {
  const texts = useTextStyles();
  return (
    <Section title={t('invoices.reconcileMatchedCount', { count: matched.length })}>
      {matched.length ? null : <Text style={texts.hint}>{t('invoices.reconcileNoSureMatches')}</Text>}
      {matched.map(({ credit, invoiceId, reason, checked }, index) => (
        <Card key={credit.fingerprint} isDimmed={!checked}>
          <MarkRow role="checkbox" isOn={checked} onPress={() => toggleMatched(index)}>
            <CreditLine credit={credit} />
            <Text style={texts.body}>→ {invoiceLabel(invoiceIndex[invoiceId])}</Text>
            <Text style={texts.hint}>{t(MATCH_REASONS[reason] ?? MATCH_REASONS.amount)}</Text>
          </MarkRow>
        </Card>
      ))}
    </Section>
  );
}

function EverythingElse({ flow }: Props) {
  const { already, unmatched, stripePayouts, ignored, duplicateCount } = flow;
  const texts = useTextStyles();
  return (
    <Section title={t('invoices.reconcileEverythingElse')}>
      {already.map(({ credit, invoiceNumber }) => (
        <Card key={credit.fingerprint} isMuted>
          <CreditLine credit={credit} />
          <Text style={texts.hint}>
            ✓ {t('invoices.reconcileAlreadyRecorded')}
            {invoiceNumber === null ? '' : ` (INV-${invoiceNumber})`}
          </Text>
        </Card>
      ))}
      <Text style={texts.hint}>
        {tPlural('invoices.reconcileUnmatchedDeposits', unmatched.length)}
        {stripePayouts > 0 ? tPlural('invoices.reconcileStripePayoutsAside', stripePayouts) : ''}
        {tPlural('invoices.reconcileDebitsIgnored', ignored.debits)}
      </Text>
      {duplicateCount > 0 ? (
        <Text style={texts.hint}>{t('invoices.reconcileDuplicateRows', { count: duplicateCount })}</Text>
      ) : null}
      {unmatched.map((credit) => (
        <Card key={credit.fingerprint} isMuted>
          <CreditLine credit={credit} />
          <Text style={texts.hint}>{unmatchedText(credit)}</Text>
        </Card>
      ))}
    </Section>
  );
}

function unmatchedText({ blocked, referenceConflict }: StatementCredit): string {
  if (blocked) return t('invoices.reconcileProcessingRetry');
  return t(referenceConflict ? 'invoices.reconcileReferenceConflict' : 'invoices.reconcileUnmatchedHelp');
}

const styles = StyleSheet.create({
  list: { gap: Spacing.md, padding: Spacing.md },
  box: { gap: Spacing.xs, padding: Spacing.md, borderRadius: Radius.md },
  confirm: { marginHorizontal: Spacing.md, marginTop: Spacing.sm },
});
