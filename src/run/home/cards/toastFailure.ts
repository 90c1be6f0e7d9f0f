import { toastError } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';

/** For the `catch` of what a tap has started: nobody else waits for it. */
export const toastFailure = (failure: unknown): void => toastError(humanizeDbError(failure));
