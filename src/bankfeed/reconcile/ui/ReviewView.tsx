import { isValidElement } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, useTheme } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t, tPlural } from '@/i18n/messages';
import type { StatementCredit, StatementFileRead } from '../../../../supabase/functions/_shared/bank/types';
import { fileReadText, invoiceLabel, MATCH_REASON_KEYS } from '../reviewTexts';
import type { ReconcileFlow } from '../useReconcileFlow';
import { Card } from './Card';
import { CreditLine } from './CreditLine';
import { MarkRow } from './MarkRow';
import { ReviewCard } from './ReviewCard';

interface Props {
  flow: ReconcileFlow;
}

/** What was found in the statement, for the user to tick and confirm. */
export function ReviewView({ flow }: Props) {
  const { errorMsg, truncated, fileRead, matched, review, already, unmatched, confirmCount } = flow;
  const { hint } = useTextStyles();
  // One flat list, which renders only what is near the screen: a statement can hold 250 deposits.
  const rows = [
    errorMsg && <InlineError key="error" message={errorMsg} />,
    truncated && (
      <Text key="truncated" style={hint}>
        {t('invoices.reconcileTruncated')}
      </Text>
    ),
    fileRead && <FileCheck key="file" fileRead={fileRead} />,
    <Title key="matched" text={t('invoices.reconcileMatchedCount', { count: matched.length })} />,
    !matched.length && (
      <Text key="none matched" style={hint}>
        {t('invoices.reconcileNoSureMatches')}
      </Text>
    ),
    ...matched.map(({ credit }, index) => (
      <SureMatchCard key={credit.fingerprint} flow={flow} index={index} />
    )),
    review.length > 0 && (
      <Title key="review" text={t('invoices.reconcileNeedsLookCount', { count: review.length })} />
    ),
    ...review.map((row, index) => (
      <ReviewCard key={row.credit.fingerprint} flow={flow} index={index} row={row} />
    )),
    <Title key="else" text={t('invoices.reconcileEverythingElse')} />,
    ...already.map(({ credit, invoiceNumber }) => (
      <QuietCard
        key={credit.fingerprint}
        credit={credit}
        text={`✓ ${t('invoices.reconcileAlreadyRecorded')}${invoiceNumber === null ? '' : ` (INV-${invoiceNumber})`}`}
      />
    )),
    <Counts key="counts" flow={flow} />,
    ...unmatched.map((credit) => (
      <QuietCard key={credit.fingerprint} credit={credit} text={unmatchedText(credit)} />
    )),
  ].filter(isValidElement);
  return (
    <>
      <FlatList
        data={rows}
        renderItem={({ item }) => item}
        keyExtractor={({ key }) => String(key)}
        windowSize={7}
        contentContainerStyle={styles.list}
      />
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

const Title = ({ text }: { text: string }) => (
  <Text role="heading" style={[useTextStyles().label, styles.title]}>
    {text}
  </Text>
);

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

function SureMatchCard({ flow, index }: Props & { index: number }) {
  const texts = useTextStyles();
  const { credit, invoiceId, reason, checked } = flow.matched[index]!;
  return (
    <Card isDimmed={!checked}>
      <MarkRow role="checkbox" isOn={checked} onPress={() => flow.toggleMatched(index)}>
        <CreditLine credit={credit} />
        <Text style={texts.body}>→ {invoiceLabel(flow.invoiceIndex[invoiceId])}</Text>
        <Text style={texts.hint}>{t(MATCH_REASON_KEYS[reason] ?? MATCH_REASON_KEYS.amount)}</Text>
      </MarkRow>
    </Card>
  );
}

/** A deposit with nothing to choose. */
const QuietCard = ({ credit, text }: { credit: StatementCredit; text: string }) => (
  <Card isMuted>
    <CreditLine credit={credit} />
    <Text style={useTextStyles().hint}>{text}</Text>
  </Card>
);

function Counts({ flow: { unmatched, stripePayouts, ignored, duplicateCount, fileRead } }: Props) {
  const { hint } = useTextStyles();
  return (
    <>
      <Text style={hint}>
        {tPlural('invoices.reconcileUnmatchedDeposits', unmatched.length)}
        {stripePayouts > 0 ? tPlural('invoices.reconcileStripePayoutsAside', stripePayouts) : ''}
        {tPlural('invoices.reconcileDebitsIgnored', ignored.debits)}
      </Text>
      {/* A PDF or photo has a check at the top instead. */}
      {ignored.invalid > 0 && !fileRead ? (
        <Text style={hint}>
          {[tPlural('invoices.reconcileFileSkipped', ignored.invalid), ...(ignored.unread ?? [])].join('\n')}
        </Text>
      ) : null}
      {duplicateCount > 0 ? (
        <Text style={hint}>{t('invoices.reconcileDuplicateRows', { count: duplicateCount })}</Text>
      ) : null}
    </>
  );
}

function unmatchedText({ blocked, referenceConflict }: StatementCredit): string {
  if (blocked) return t('invoices.reconcileProcessingRetry');
  return t(referenceConflict ? 'invoices.reconcileReferenceConflict' : 'invoices.reconcileUnmatchedHelp');
}

const styles = StyleSheet.create({
  list: { gap: Spacing.sm, padding: Spacing.md, paddingTop: 0 },
  title: { marginTop: Spacing.sm },
  box: { gap: Spacing.xs, padding: Spacing.md, borderRadius: Radius.md },
  confirm: { margin: Spacing.md, marginTop: Spacing.sm },
});
