import { isOneOf, SKIPPED_STATUSES, type ShownStatus } from '@/core/states';

interface WithStatus {
  status?: ShownStatus | null;
}

/** Still to be done, whether or not the backend has it yet. */
export const isToDo = ({ status }: WithStatus): boolean => status === 'pending' || status === 'pending_sync';

/** Skipped by hand, or washed out by rain. */
export const wasSkipped = ({ status }: WithStatus): boolean => isOneOf(SKIPPED_STATUSES, status);

export const isNotSkipped = (job: WithStatus): boolean => !wasSkipped(job);
