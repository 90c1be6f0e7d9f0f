import { clientNameOf } from '../_shared/bank/feedState.ts';
import type { MatchCandidate, StatementCredit, StatementReading } from '../_shared/bank/types.ts';
import { amountOf } from '../_shared/invoices/amountAsked.ts';
import type { FinanceCaller } from '../_shared/statements/financeCaller.ts';
import { isSameDeposit } from '../_shared/statements/feedDeposits.ts';
import type { CreditsMatch } from './matchCredits.ts';

const PROPOSAL_MS = 24 * 3_600_000;

type Proposals = Pick<
  StatementReading,
  'matched' | 'review' | 'already' | 'unmatched' | 'duplicateCount' | 'invoiceIndex'
>;

/** Keeps what was proposed for each credit, so that the answers to it can be checked. */
export async function propose(
  { server, business, memberId }: FinanceCaller,
  { owed, matched, review, already, unmatched, duplicateCount, lines }: CreditsMatch,
): Promise<Proposals> {
  const expires_at = new Date(Date.now() + PROPOSAL_MS).toISOString();
  const rows: object[] = [];
  const proposalOf = (credit: StatementCredit, candidates: MatchCandidate[]): string => {
    const id = crypto.randomUUID();
    const settled_lines = lines.filter((line) => isSameDeposit(credit, line)).map((line) => line.id);
    rows.push({
      id,
      user_id: business.id,
      member_id: memberId,
      credit,
      candidates,
      settled_lines,
      expires_at,
    });
    return id;
  };
  const answer = {
    matched: matched.map(({ credit, invoiceId, reason }) => ({
      proposal: proposalOf(credit, [{ invoiceIds: [invoiceId], note: reason }]),
      credit,
      invoiceId,
      reason,
    })),
    review: review.map(({ credit, candidates }) => ({
      proposal: proposalOf(credit, candidates),
      credit,
      candidates,
    })),
  };
  if (rows.length) await server.from('statement_proposals').insert(rows).throwOnError();

  const named = new Set([
    ...matched.map(({ invoiceId }) => invoiceId),
    ...review.flatMap(({ candidates }) => candidates.flatMap(({ invoiceIds }) => invoiceIds)),
  ]);
  const invoiceIndex = Object.fromEntries(
    owed
      .filter(({ id }) => named.has(id))
      .map((invoice) => [
        invoice.id,
        {
          number: invoice.invoice_number,
          clientName: clientNameOf(invoice),
          total: amountOf(invoice),
        },
      ]),
  );
  return { ...answer, already, unmatched, duplicateCount, invoiceIndex };
}
