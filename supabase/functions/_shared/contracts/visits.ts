import { daysInWholeWeeks, isFrequency, normalizeFrequency } from '../frequencies.ts';
import { addDays, type DayText, daysBetween } from './days.ts';

export const normalizeContractFrequency = normalizeFrequency;

/** The first visit is on the start day. */
export function estimateVisits(frequency: unknown, start: DayText, end: DayText): number | null {
  const days = daysBetween(start, end);
  if (!isFrequency(frequency) || days === null || days < 0) return null;
  return Math.floor(days / daysInWholeWeeks(frequency)) + 1;
}

export interface PlannedVisits {
  frequency?: string | null;
  start_date?: string | null;
  total_visits?: number | null;
}

export function planLastVisit(plan: PlannedVisits): string | null {
  const frequency = normalizeContractFrequency(plan.frequency);
  const visits = plan.total_visits ?? 0;
  if (!frequency || visits < 1) return null;
  return addDays(plan.start_date, daysInWholeWeeks(frequency) * (visits - 1));
}
