import { loadTaxReport } from '../loader';
import { profitAndLossOf } from '../pnl/statement';
import type { DayRange } from '../setAside';
import type { ProfitAndLoss, ReportProfile } from '../types';

export interface SetAsideFigures {
  window: DayRange;
  pnl: ProfitAndLoss;
  /** Registered for the country's tax on sales, now or during `window`. */
  isRegistered: boolean;
  /** The tax in purchases that the business can claim. */
  gstCredits: number;
  /** The backend doesn't record refunds yet, so some may be missing. */
  ledgerUnavailable: boolean;
  periodHasRefunds: boolean;
}

/** The profit of these days. Null if `isCurrent` has returned false. */
export async function figuresFor(
  businessId: string,
  profile: ReportProfile,
  window: DayRange,
  includeCrewEstimate: boolean,
  isCurrent: () => boolean,
): Promise<SetAsideFigures | null> {
  const days = { startKey: window.start, endKey: window.end };
  const report = await loadTaxReport({ businessId, profile, ...days, includeCrew: true, isCurrent });
  if (!report) return null;
  const { isRegistered, expenseStats, ledgerUnavailable, periodHasRefunds } = report;
  return {
    window,
    pnl: profitAndLossOf(report, { ...profile, isRegistered }, includeCrewEstimate),
    isRegistered,
    gstCredits: expenseStats.gstPaid,
    ledgerUnavailable,
    periodHasRefunds,
  };
}
