import type { MatchCandidate } from './types.ts';

/** Identifies one of a credit's candidates, for the app and the server. */
export function candidateKey({ job, note, clientId, invoiceIds }: MatchCandidate): string {
  if (job) return job.id;
  return note === 'income' ? `income:${clientId}` : invoiceIds.join(',');
}
