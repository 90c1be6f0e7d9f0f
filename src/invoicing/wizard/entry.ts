import type { LineItem } from '../lines/lineItems';

// At which step the wizard opens, and when its lines may go on to the review.

export type WizardMode = 'send' | 'resend' | 'new' | 'charge';

type Line = Pick<LineItem, 'description' | 'amount' | 'source_job_id'>;

const isDescribed = (line: Line) => line.description.trim() !== '';

/** Whether there are lines, and each has a description and a price. Blank lines are ignored. */
function allLines(lines: readonly Line[], isPriced: (line: Line) => boolean): boolean {
  const counted = lines.filter((line) => isDescribed(line) || line.amount > 0);
  return counted.length > 0 && counted.every((line) => isDescribed(line) && isPriced(line));
}

/** Only a quote's line, or one carried over from another job, may be free. */
export const canReviewLines = (lines: readonly Line[], isQuote: boolean): boolean =>
  allLines(
    lines,
    ({ amount, source_job_id }) =>
      Number.isFinite(amount) && (isQuote || source_job_id ? amount >= 0 : amount > 0),
  );

interface Opening {
  mode: WizardMode;
  hasInvoice: boolean;
  jobStatus?: string | null;
  /** A follow-up visit is being added to an invoice. */
  isAppend?: boolean;
  visitMatchConfirmed?: boolean;
  lines: readonly Line[];
}

export function shouldOpenOnReview(opening: Opening): boolean {
  const { mode, hasInvoice, jobStatus, isAppend, visitMatchConfirmed, lines } = opening;
  if (mode === 'resend') return hasInvoice;
  if (mode === 'new' || isAppend || visitMatchConfirmed || jobStatus !== 'completed') return false;
  return allLines(lines, ({ amount }) => amount > 0);
}

export function quoteWizardEntry(isQuote: boolean, startAtReview?: boolean): 'review' | 'lineItems' | null {
  if (!isQuote) return null;
  return startAtReview ? 'review' : 'lineItems';
}
