import { Pressable, StyleSheet, Text } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { useTextStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { candidateKey } from '../../../../supabase/functions/_shared/bank/candidateKey';
import type { MatchCandidate } from '../../../../supabase/functions/_shared/bank/types';
import { askHowToRecord } from '../askHowToRecord';
import { isChosen, keysOf, needsAnswer, type ReviewRow, tickedInvoices } from '../review';
import { candidateLines, candidateReason, chosenText, prepaidNote } from '../reviewTexts';
import type { ReconcileFlow } from '../useReconcileFlow';
import { Card } from './Card';
import { CreditLine } from './CreditLine';
import { MarkRow } from './MarkRow';

interface Props {
  flow: ReconcileFlow;
  index: number;
  row: ReviewRow;
}

/** A deposit that needs a look, with what it may pay. */
export function ReviewCard({ flow, index, row }: Props) {
  const texts = useTextStyles();
  const { black, primary } = useTheme();
  const { credit, candidates, dismissed } = row;
  return (
    <Card isDimmed={dismissed}>
      <CreditLine credit={credit} />
      {credit.referenceConflict ? (
        <Text style={texts.hint}>{t('invoices.reconcileReferenceConflict')}</Text>
      ) : null}
      {candidates.map((candidate) => (
        <CandidateRow
          key={candidateKey(candidate)}
          flow={flow}
          index={index}
          row={row}
          candidate={candidate}
        />
      ))}
      <Pressable
        role="button"
        {...chosenState(dismissed)}
        onPress={() => flow.dismissReview(index)}
        style={styles.dismiss}
      >
        <Text style={[styles.dismissText, { color: dismissed ? black : primary }]}>
          {dismissed ? '✓ ' : ''}
          {t('invoices.reconcileNotAnInvoice')}
        </Text>
      </Pressable>
    </Card>
  );
}

function CandidateRow({ flow, index, row, candidate }: Props & { candidate: MatchCandidate }) {
  const texts = useTextStyles();
  const { invoiceIndex } = flow;
  const key = candidateKey(candidate);
  const refusal = row.refusals[key];
  const isOn = isChosen(row, candidate);
  const ticked = tickedInvoices(flow.matched);
  const isTaken = !isOn && candidate.invoiceIds.some((id) => ticked.includes(id));
  const prepaid = prepaidNote(candidate.short);
  const chosen = isOn ? chosenText(row) : null;

  async function press(): Promise<void> {
    if (refusal) return flow.rejectShort(index, key);
    if (!needsAnswer(candidate)) return flow.chooseCandidate(index, isOn ? null : keysOf(candidate));
    const answer = await askHowToRecord(candidate, row.credit, invoiceIndex);
    if (answer === 'reject') await flow.rejectShort(index, key);
    else if (answer) flow.chooseCandidate(index, keysOf(candidate), answer);
  }

  return (
    <MarkRow
      role="radio"
      isOn={isOn}
      isBusy={refusal === 'sending'}
      isDimmed={isTaken || !!refusal}
      disabled={refusal ? refusal !== 'failed' : isTaken}
      onPress={() => void press()}
    >
      {candidateLines(candidate, invoiceIndex).map((line, at) => (
        <Text key={at} style={texts.label}>
          {line}
        </Text>
      ))}
      <Text style={texts.hint}>{candidateReason(row, candidate, invoiceIndex, isTaken)}</Text>
      {prepaid ? <Text style={texts.hint}>{prepaid}</Text> : null}
      {chosen ? <Text style={texts.label}>✓ {chosen}</Text> : null}
    </MarkRow>
  );
}

const styles = StyleSheet.create({
  dismiss: { alignSelf: 'flex-start', minHeight: 48, justifyContent: 'center', marginBottom: -Spacing.sm },
  dismissText: boldText(16),
});
