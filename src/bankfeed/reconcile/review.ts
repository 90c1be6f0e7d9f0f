import type { Language } from '@/i18n/messages';
import { candidateKey } from '../../../supabase/functions/_shared/bank/candidateKey';
import type {
  MatchCandidate,
  MatchedCredit,
  ReviewCredit,
  SettleChoice,
} from '../../../supabase/functions/_shared/bank/types';

// What is chosen among the matches that the server proposes for the deposits of a statement.

export interface SureMatch extends MatchedCredit {
  checked: boolean;
}

export interface ReviewRow extends ReviewCredit {
  /** What `keysOf` returns for the chosen candidate. */
  chosen: string[] | null;
  settle: SettleChoice | null;
  /** The deposit pays no invoice. */
  dismissed: boolean;
  /** By the candidate's key. Kept for each deposit, as two deposits can have the same candidates. */
  refusals: Record<string, RefusalProgress>;
}

/** Whether the server has stored that the user refused a candidate. After "failed", the refusal may not be stored. */
export type RefusalProgress = 'sending' | 'stored' | 'failed';

export interface Selection {
  matched: SureMatch[];
  review: ReviewRow[];
}

const isVisitOrIncome = ({ job, note }: MatchCandidate): boolean => !!job || note === 'income';

/** Whether choosing the candidate asks the user how to record the payment. */
export const needsAnswer = (candidate: MatchCandidate): boolean =>
  !!candidate.short || isVisitOrIncome(candidate);

/** The candidate's invoices, or its own key for a visit or income. */
export const keysOf = (candidate: MatchCandidate): string[] =>
  isVisitOrIncome(candidate) ? [candidateKey(candidate)] : candidate.invoiceIds;

const candidateOf = (row: ReviewCredit, key: string): MatchCandidate | undefined =>
  row.candidates.find((candidate) => candidateKey(candidate) === key);

export const isChosen = (row: ReviewRow, candidate: MatchCandidate): boolean =>
  row.chosen?.join(',') === candidateKey(candidate);

const UNCHOSEN = { chosen: null, settle: null };

const changeAt = <Row>(rows: Row[], index: number, change: (row: Row) => Row): Row[] =>
  rows.map((row, at) => (at === index ? change(row) : row));

export const unchosenReview = (review: ReviewCredit[]): ReviewRow[] =>
  review.map((row) => ({ ...row, ...UNCHOSEN, dismissed: false, refusals: {} }));

/** Chooses what the server preselects, unless another deposit already pays the same. */
export function initialReview(review: ReviewCredit[], matched: SureMatch[]): ReviewRow[] {
  const taken = new Set(tickedInvoices(matched));
  return unchosenReview(review).map((row) => {
    const proposal = proposalsFor(row).find(({ takes }) => !taken.has(takes));
    if (!proposal) return row;
    taken.add(proposal.takes);
    return { ...row, chosen: keysOf(proposal.candidate), settle: proposal.settle };
  });
}

export const tickedInvoices = (matched: SureMatch[]): string[] =>
  matched.flatMap(({ checked, invoiceId }) => (checked ? [invoiceId] : []));

interface Proposal {
  candidate: MatchCandidate;
  settle: SettleChoice | null;
  /** Identifies what the deposit pays, so that no other deposit pays it too. */
  takes: string;
}

/** What to preselect, the best first: the invoice that the deposit names, then what a remembered payer seems to pay. */
function proposalsFor(row: ReviewCredit): Proposal[] {
  const proposals: Proposal[] = [];
  const named = row.candidates.find(
    ({ preselect, note, short, job, invoiceIds }) =>
      preselect && note === 'reference' && !short && !job && invoiceIds.length === 1,
  );
  if (named) proposals.push({ candidate: named, settle: null, takes: candidateKey(named) });

  const known = row.candidates.find(
    ({ short, preselect, remembered }) => (short?.preselect && short.remembered) || (preselect && remembered),
  );
  const settle = known?.short?.remembered ?? known?.remembered;
  if (known && settle && (settle !== 'discount' || known.short?.discountable)) {
    // A client may pay several times without an invoice, so each such deposit has a key of its own.
    const takes = known.note === 'income' ? `income:${row.credit.fingerprint}` : candidateKey(known);
    proposals.push({ candidate: known, settle, takes });
  }
  return proposals;
}

export function toggleMatched({ matched, review }: Selection, index: number): Selection {
  const match = matched[index];
  return {
    matched: changeAt(matched, index, (row) => ({ ...row, checked: !row.checked })),
    review: match && !match.checked ? withoutChoicesOf([match.invoiceId], review) : review,
  };
}

const withoutChoicesOf = (keys: string[], review: ReviewRow[]): ReviewRow[] =>
  review.map((row) => (row.chosen?.some((key) => keys.includes(key)) ? { ...row, ...UNCHOSEN } : row));

/** Null `keys` clear the choice. */
export function chooseCandidate(
  { matched, review }: Selection,
  index: number,
  keys: string[] | null,
  settle: SettleChoice | null = null,
): Selection {
  const row = review[index];
  if (!row || !keys) {
    return { matched, review: changeAt(review, index, (old) => ({ ...old, ...UNCHOSEN, dismissed: false })) };
  }
  const chosen = canChoose(row, keys.join(','), settle)
    ? { ...row, chosen: keys, settle, dismissed: false }
    : row;
  // A client may pay several times without an invoice, so other deposits stay income.
  const others = settle === 'income' ? review : withoutChoicesOf(keys, review);
  return {
    matched: matched.map((match) => (keys.includes(match.invoiceId) ? { ...match, checked: false } : match)),
    review: changeAt(others, index, () => chosen),
  };
}

function canChoose(row: ReviewRow, key: string, settle: SettleChoice | null): boolean {
  const candidate = candidateOf(row, key);
  if (!candidate || row.refusals[key]) return false;
  if (settle === 'discount') return !!candidate.short?.discountable;
  return !!candidate.short === (settle === 'full');
}

export const dismissReview = (review: ReviewRow[], index: number): ReviewRow[] =>
  changeAt(review, index, (row) => ({ ...row, ...UNCHOSEN, dismissed: !row.dismissed }));

export const withRefusal = (
  review: ReviewRow[],
  index: number,
  key: string,
  refusal: RefusalProgress,
): ReviewRow[] =>
  changeAt(review, index, (row) => ({
    ...row,
    ...(row.chosen?.includes(key) && UNCHOSEN),
    refusals: { ...row.refusals, [key]: refusal },
  }));

/** The request that tells the server of a refused candidate. Null if there is no such candidate. */
export function rejectionBody(row: ReviewRow | undefined, key: string): object | null {
  const candidate = row?.proposal && candidateOf(row, key);
  if (!candidate) return null;
  const { job, clientId, invoiceIds } = candidate;
  const target = isVisitOrIncome(candidate) ? { jobId: job?.id, clientId } : { invoiceIds };
  return { proposal: row.proposal, ...target, settle: 'reject' };
}

export interface ConfirmItem extends Pick<ReviewCredit, 'proposal' | 'credit'> {
  /** Empty for a visit or income. */
  invoiceIds: string[];
  jobId?: string;
  clientId?: string;
  settle: SettleChoice | null;
}

export const selectedItems = ({ matched, review }: Selection): ConfirmItem[] => [
  ...matched.flatMap(({ checked, proposal, credit, invoiceId }) =>
    checked ? [{ proposal, credit, invoiceIds: [invoiceId], settle: null }] : [],
  ),
  ...review.flatMap((row) => {
    const candidate = row.chosen && candidateOf(row, row.chosen.join(','));
    if (!candidate) return [];
    const { proposal, credit, settle } = row;
    const { job, clientId, invoiceIds } = candidate;
    return isVisitOrIncome(candidate)
      ? [{ proposal, credit, settle, invoiceIds: [], jobId: job?.id, clientId }]
      : [{ proposal, credit, settle, invoiceIds }];
  }),
];

/** How many invoices are paid. A visit or income counts as one. */
export const countOf = ({ invoiceIds }: ConfirmItem): number => invoiceIds.length || 1;

/** Whether two deposits would pay the same invoice or visit. */
export function haveClash(items: ConfirmItem[]): boolean {
  const keys = items.flatMap(({ invoiceIds, jobId, credit }) =>
    invoiceIds.length ? invoiceIds : [jobId ?? `income:${credit.fingerprint}`],
  );
  return new Set(keys).size < keys.length;
}

export function confirmBody(item: ConfirmItem, language: Language): object {
  const { proposal, invoiceIds, jobId, clientId, settle } = item;
  const target = clientId ? { jobId, clientId } : { invoiceIds };
  return { proposal, ...target, ...(settle && { settle, language }) };
}
