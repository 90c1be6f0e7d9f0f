import { getClient } from '@/core/backend/state';
import type { PluralKey, TextKey } from '@/i18n/messages';

/** A notice in the receiver's language; the fallbacks are the same texts in the sender's. */
export interface PushNotice {
  titleKey: TextKey;
  bodyKey?: TextKey | PluralKey;
  params?: Record<string, string | number>;
  fallbackTitle: string;
  fallbackBody: string;
}

/** Tells a crew member. `data` names the screen that a tap opens. Nobody waits for it: it may get lost. */
export function notifyCrewI18n(
  userId: string,
  { titleKey, bodyKey, params = {}, fallbackTitle, fallbackBody }: PushNotice,
  data: Record<string, unknown>,
  category = 'crew',
): void {
  const body = {
    user_id: userId,
    title_key: titleKey,
    body_key: bodyKey,
    params,
    title: fallbackTitle,
    body: fallbackBody,
    data,
    category,
  };
  getClient()
    .functions.invoke('send-push-notification', { body })
    .catch(() => {});
}
