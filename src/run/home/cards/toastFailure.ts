import { toastError } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';

/** For the `catch` of a tapped action: nothing else handles its failure. */
export const toastFailure = (failure: unknown): void => toastError(humanizeDbError(failure));
