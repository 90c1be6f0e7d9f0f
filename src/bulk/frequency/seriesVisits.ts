/*
 * Answers who works on a planned visit and for how long, counting visits from the series' next
 * one, because the later visits can have another crew and other items than the next.
 */
import { minutesOrUsual } from '../../../supabase/functions/_shared/minutesOrUsual';
import { parseTemplate, resolveTemplateAt } from '@/invoicing/lines/recurringTemplate';
import { peopleOf } from '@/jobs/crewOf';
import type { FrequencyChangeCandidate } from './types';

/** Who works on the k-th planned visit. 0 is the series' next visit. */
export const crewAt = (series: FrequencyChangeCandidate, k: number, ownerId: string): string[] =>
  peopleOf(
    k === 0 ? series : { assigned_to: series.grown_assigned_to, helper_id: series.grown_helper_id },
    ownerId,
  );

/**
 * The next visit uses its own duration, later ones the template's. With visit number 4, k = 1
 * resolves the template for visit 5.
 */
export function minutesAt(series: FrequencyChangeCandidate, k: number): number {
  const template = k > 0 ? parseTemplate(series.recurring_items) : null;
  if (!template) return minutesOrUsual(series.duration_minutes);
  return resolveTemplateAt(template, (series.visit_number ?? 1) + k).duration_minutes;
}

export const nthItems = (series: FrequencyChangeCandidate): { label: string; every: number }[] =>
  (parseTemplate(series.recurring_items)?.items ?? [])
    .filter((item) => item.every_n_visits > 1)
    .map((item) => ({ label: item.description, every: item.every_n_visits }));
