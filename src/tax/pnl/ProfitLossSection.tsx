import type { TaxReport } from '../types';

interface Props {
  report: TaxReport;
  country?: string;
  /** In percent. */
  customTaxRate: number | null;
  isRegistered: boolean;
  tzid: string;
  periodLabel: string;
  /** The first and last day; null for all time. */
  range: { startKey: string | null; endKey: string | null };
  exportDisabled: boolean;
}

/** Draws nothing yet: there is no statement of profit and loss. */
export const ProfitLossSection = (_report: Props) => null;
