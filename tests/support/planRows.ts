import type { SharedRouteRow } from '@/scheduling/optimiser/types';
import { kmNorth } from './runs.ts';

/** A job of half an hour, on the road that leads north from home. */
export const aPlanRow = (
  id: string,
  km: number | null,
  fields: Partial<SharedRouteRow> = {},
): SharedRouteRow => ({
  id,
  lat: null,
  lng: null,
  ...(km === null ? {} : kmNorth(km)),
  fixed_start_time: null,
  status: 'pending',
  scheduled_date: null,
  started_at: null,
  completed_at: null,
  duration_minutes: 30,
  sort_order: 0,
  created_at: null,
  assigned_to: null,
  helper_id: null,
  ...fields,
});
