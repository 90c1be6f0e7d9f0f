import { humanizeDbError } from '@/core/dbErrors';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { createStore } from '@/core/store';
import { t } from '@/i18n/messages';
import { startingMoveState, type MoveState } from './state';

/** The state of one opening of the sheet. A late answer changes its own opening, never the next one. */
export function newOpening(date: string) {
  let isWorking = false;
  return {
    ...createStore<MoveState>(startingMoveState(date)),
    /**
     * True from the moment the user starts a plan, a move or an undo. `busy` and `undoing` are set only after the
     * network is checked.
     */
    isWorking: () => isWorking,
    async alone<Result>(task: () => Promise<Result>): Promise<Result | undefined> {
      if (isWorking) return undefined;
      isWorking = true;
      try {
        return await task();
      } finally {
        isWorking = false;
      }
    },
  };
}

export type OpenedMoveSheet = ReturnType<typeof newOpening>;

export const wakingUpError = () => new Error(t('rain.stillWakingUp'));

/** Notes the failure for a debug report, and returns it in words. */
export function moveFailureText(step: string, failure: unknown, fallback?: string): string {
  const message = humanizeDbError(failure, fallback);
  breadcrumb('action', 'move_jobs_error', { step, message: message.slice(0, 100) });
  return message;
}
