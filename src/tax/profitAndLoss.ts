import type { TaxConfig } from '@/i18n/tax';
import type { CrewEstimate, Expense, IncomeStats, ProfitAndLoss } from './types';

export interface ProfitAndLossInput {
  income: IncomeStats;
  expenses: readonly Expense[];
  cfg: TaxConfig;
  isRegistered: boolean;
  crewEstimate: CrewEstimate | null;
  crewUnavailable: boolean;
  /** Whether the estimate counts as a cost. */
  includeCrewEstimate: boolean;
}

export function buildProfitAndLoss(_input: ProfitAndLossInput): ProfitAndLoss {
  throw new Error('not built yet');
}

export function humaniseCategory(_key: string | null | undefined): string {
  throw new Error('not built yet');
}
