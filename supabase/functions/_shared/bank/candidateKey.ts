import type { MatchCandidate } from './types.ts';

/** Identifies one of the proposals for a payment in a statement. The app and the server use the same key. */
export function candidateKey({ job, note, clientId, invoiceIds }: MatchCandidate): string {
  if (job) return job.id;
  return note === 'income' ? `income:${clientId}` : invoiceIds.join(',');
}
