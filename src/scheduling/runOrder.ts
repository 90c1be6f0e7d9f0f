import { compareTexts } from '@/core/compareTexts';
import type { Job } from '@/jobs/job';
import { serviceNameKey } from '../../supabase/functions/_shared/serviceNameKey';

export interface InRunOrder {
  id?: string | null;
  sort_order?: number | null;
  created_at?: string | null;
}

export const compareRunOrder = (a: InRunOrder, b: InRunOrder): number =>
  Number(a.sort_order ?? 0) - Number(b.sort_order ?? 0) ||
  compareTexts(a.created_at ?? '', b.created_at ?? '') ||
  compareTexts(a.id ?? '', b.id ?? '');

/** The `sort_order` that puts a job last without checking the day's other jobs. */
export const UNCHECKED_APPEND_SORT_ORDER = 1_000_000;

/** Route stops are short visits, of which a business does many. `highVolume` names their services. */
export const isRouteStop = (job: Pick<Job, 'service_type'>, highVolume: ReadonlySet<string>): boolean =>
  [...highVolume].some((name) => serviceNameKey(name) === serviceNameKey(job.service_type));
