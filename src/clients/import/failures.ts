import { humanizeDbError } from '@/core/dbErrors';
import { isOfflineFailure, messageOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { ImportCallError } from './callImport';

const isAbort = (failure: unknown) => Object(failure).name === 'AbortError';

/** Some phones report a timeout as cancelled. */
export const extractionFailureText = (failure: unknown): string =>
  isAbort(failure) || /cancell?ed/i.test(messageOf(failure))
    ? t('clients.importExtractFailedTimeout')
    : humanizeDbError(failure, t('clients.importExtractFailedGeneric'));

export function confirmFailureText(failure: unknown): string {
  if (failure instanceof ImportCallError && failure.code === 'import_confirmed_different_selection') {
    return t('clients.importAlreadyDone');
  }
  const mayHaveLanded =
    isAbort(failure) || isOfflineFailure(failure) || /network|fetch|timed? ?out/i.test(messageOf(failure));
  return t(mayHaveLanded ? 'clients.importInterruptedTimeout' : 'clients.importInterruptedGeneric');
}
