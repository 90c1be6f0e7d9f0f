import { z } from 'zod';
import { getCachedCountry } from '@/core/identity';
import { isRecord } from '@/core/json';
import { getLanguage } from '@/i18n/messages';
import type {
  DirectionQuestion,
  DirectionSample,
  StatementReading,
} from '../../../supabase/functions/_shared/bank/types';
import type { Statement } from './pickStatement';
import { invoke, reconciliationCurrency, ReconcileCallError } from './reconcileCall';

const CSV_MS = 65_000;
/** For a PDF or photo, which an AI model reads. */
const FILE_MS = 150_000;

/** The sign that marks money received. */
export type CreditDirection = keyof Pick<DirectionQuestion, 'positive' | 'negative'>;

const Samples = z.array(
  z.custom<DirectionSample>((sample) => isRecord(sample) && typeof sample.amount === 'number'),
);
const Question = z.object({ needsDirection: z.literal(true), positive: Samples, negative: Samples });

const LISTS = ['matched', 'review', 'already', 'unmatched'] as const;
const Reading = z.custom<StatementReading>(
  (answer) =>
    isRecord(answer) && LISTS.every((list) => Array.isArray(answer[list])) && isRecord(answer.ignored),
);

/**
 * Sends a statement to be read and matched. If the server asked which sign marks money received in a CSV,
 * `direction` is the user's answer.
 */
export async function readStatement(
  statement: Statement,
  direction?: CreditDirection,
): Promise<DirectionQuestion | StatementReading> {
  const body = {
    ...statement,
    flowVersion: 2,
    shortPayments: true,
    currency: reconciliationCurrency(getCachedCountry()),
    creditDirection: direction,
    language: getLanguage(),
  };
  const answer = await invoke('reconcile-statement', body, 'csvText' in statement ? CSV_MS : FILE_MS);
  const question = Question.safeParse(answer).data;
  if (question) return question;
  const reading = Reading.safeParse(answer).data;
  if (!reading) throw new ReconcileCallError();
  return {
    ...reading,
    stripePayouts: Number(reading.stripePayouts) || 0,
    duplicateCount: Number(reading.duplicateCount) || 0,
    truncated: reading.truncated === true,
    invoiceIndex: reading.invoiceIndex ?? {},
  };
}
