import type { ReportProfile, TaxReport } from './types';

export function fetchReportProfile(_businessId: string): Promise<ReportProfile> {
  throw new Error('not built yet');
}

export interface ReportRequest {
  businessId: string;
  profile: ReportProfile;
  /** The first and last day, as "2025-07-01". Null leaves that end open. */
  startKey: string | null;
  endKey: string | null;
  /** Whether to estimate what the crew's hours cost. */
  includeCrew: boolean;
  /** Answers no once a newer load has taken this one's place. */
  isCurrent?: () => boolean;
}

/** Null once `isCurrent` has answered no. */
export function loadTaxReport(_request: ReportRequest): Promise<TaxReport | null> {
  throw new Error('not built yet');
}
