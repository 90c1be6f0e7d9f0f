import { humanizeDbError } from '@/core/dbErrors';
import { DataError, isOfflineFailure, messageOf } from '@/core/net';
import { t } from '@/i18n/messages';
import type { FlowStore } from './store';

const STATEMENT_TIMEOUT = '57014';

/** A time-out of the database isn't a network error, though its message says "timeout". */
export function isNetworkError(failure: unknown): boolean {
  if (failure instanceof DataError && failure.code === STATEMENT_TIMEOUT) return false;
  return !/statement timeout/i.test(messageOf(failure)) && isOfflineFailure(failure);
}

/** After a network error, nobody knows whether the server has carried out the action. */
export const failureText = (failure: unknown): string =>
  isNetworkError(failure)
    ? t('changeFrequency.noAnswer')
    : humanizeDbError(failure, t('changeFrequency.actionFailed'));

/** Runs one action at a time, and puts its failure on the sheet. */
export async function runAction(store: FlowStore, action: () => Promise<void>): Promise<void> {
  if (store.get().busy) return;
  store.set({ busy: true, actionError: null });
  try {
    await action();
  } catch (error) {
    store.set({ actionError: failureText(error) });
  } finally {
    store.set({ busy: false });
  }
}
