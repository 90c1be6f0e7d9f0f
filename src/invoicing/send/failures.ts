import { humanizeDbError } from '@/core/dbErrors';
import { t, type TextKey } from '@/i18n/messages';

/** For `catch`: throws an error that says what failed, and why. The text of `key` must contain `{message}`. */
export const rethrowWithText =
  (key: TextKey) =>
  (failure: unknown): never => {
    throw new Error(t(key, { message: humanizeDbError(failure) }), { cause: failure });
  };
