import type { MatchCandidate } from './types.ts';

/** Tells the candidates of one credit apart, for the app and the server alike. */
export function candidateKey({ job, note, clientId, invoiceIds }: MatchCandidate): string {
  if (job) return job.id;
  return note === 'income' ? `income:${clientId}` : invoiceIds.join(',');
}
