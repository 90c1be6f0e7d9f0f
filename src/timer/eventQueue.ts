import { z } from 'zod';
import type { VisitLog } from './rules';

/** An arrival at a job's fence, or a departure from it. */
export const GeofenceEvent = z.object({
  eventId: z.string().optional(),
  jobId: z.string(),
  type: z.enum(['enter', 'exit']),
  at: z.string(),
  workerId: z.string().optional(),
  businessId: z.string().optional(),
  proven: z.boolean().optional(),
  enteredAt: z.string().optional(),
});
export type GeofenceEvent = z.infer<typeof GeofenceEvent>;

const notBuilt = (): never => {
  throw new Error('not built yet');
};

export const EXIT_PROOF_CACHE_KEY = 'AUTOTIMER_PROOF_CACHE';
export const LAST_PROOF_KEY = 'AUTOTIMER_LAST_PROOF';

/** Answers the event's id; null when it could not be stored. */
export const appendGeofenceEvent = async (
  _event: GeofenceEvent,
  _options: { stampOnStore?: boolean } = {},
): Promise<string | null> => notBuilt();

export const markExitProven = async (_eventId: string): Promise<void> => notBuilt();
export const hasQueuedEnter = async (_jobId: string, _workerId: string, _at: string): Promise<boolean> =>
  notBuilt();
export const purgeGeofenceEvents = async (
  _jobId: string,
  _workerId: string,
  _from: number,
  _to: number,
): Promise<void> => notBuilt();
export const readEventQueue = async (): Promise<GeofenceEvent[]> => notBuilt();
export const automationAllowed = async (): Promise<boolean> => notBuilt();
export const recordArrivalSeen = async (_workerId: string, _at: string): Promise<void> => notBuilt();
export const readArrivalSeen = async (_workerId: string): Promise<string | null> => notBuilt();
export const drainAndReconcile = async (
  _workerId: string,
  _save: (logs: VisitLog[]) => Promise<unknown>,
  _businessId?: string | null,
): Promise<{ logs: VisitLog[]; discarded: number }> => notBuilt();
