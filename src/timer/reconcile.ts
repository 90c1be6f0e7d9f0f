import type { GeofenceEvent } from './eventQueue';
import type { VisitLog } from './rules';

export interface ReconcileResult {
  logs: VisitLog[];
  /** The events that must stay queued. */
  remaining: GeofenceEvent[];
  /** How many stays were no visits. */
  discarded: number;
}

export function reconcileEvents(
  _events: readonly GeofenceEvent[],
  _workerId: string,
  _now: number,
): ReconcileResult {
  throw new Error('not built yet');
}
