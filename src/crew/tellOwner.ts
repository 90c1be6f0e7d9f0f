import { getCachedDisplayName } from '@/core/identity';
import { t, type TextKey } from '@/i18n/messages';
import { notifyAdminI18n } from '@/core/notices';

interface OwnerNotice {
  /** A text in which `{name}` is the member. */
  titleKey: TextKey;
  bodyKey?: TextKey;
  params?: Record<string, string | number>;
  /** In place of `bodyKey`, for words that are the same in every language. */
  body?: string;
}

/** Tells the owner's phone what the signed-in member has done. */
export function tellOwner({ titleKey, bodyKey, params: facts, body = '' }: OwnerNotice): void {
  const params = { name: getCachedDisplayName() || t('term.crew'), ...facts };
  const [fallbackTitle, fallbackBody] = [t(titleKey, params), bodyKey ? t(bodyKey, params) : body];
  notifyAdminI18n({ titleKey, bodyKey, params, fallbackTitle, fallbackBody }, { screen: 'AdminHome' });
}
