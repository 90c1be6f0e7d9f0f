import type { ReanchorIntent } from './steps';

export interface MoveGuard {
  originalDate: string;
  paymentStatus: string;
  invoiceId: string | null;
  writtenAt?: string;
}

export interface TimerGuard {
  startedAt: string | null;
  running: boolean;
  scheduledDate?: string | null;
  lead?: string | null;
}

export interface QueuedAction {
  actionId: string;
  entityType: 'JOB' | 'CLIENT' | 'TIME_ENTRY';
  entityId: string;
  op: 'CREATE' | 'UPDATE' | 'DELETE' | 'SEASONAL_COMPLETE';
  payload: Record<string, unknown>;
  createdAt: string;
  status: 'queued' | 'error' | 'conflict';
  attempts: number;
  userId?: string;
  businessId?: string;
  baseUpdatedAt?: string | null;
  reanchor?: ReanchorIntent;
  moveGuard?: MoveGuard;
  timerGuard?: TimerGuard;
  bushNoteId?: string;
  lastError?: string;
  authClass?: 'transient';
}

export async function getQueueStats() {
  return { total: 0, queued: 0, conflicts: 0, errors: 0 };
}
export const getQueuedNoteBookingIds = async () => new Set<string>();
export const getPendingJobDeleteIds = async () => new Set<string>();
export const requeueErroredActions = async (_onlyTransient: boolean) => 0;
