import { getClient } from './backend/state';
import { getCachedBusinessId } from './identity';
import type { PluralKey, TextKey } from '@/i18n/messages';

/** A notice in the receiver's language. The fallbacks are the same texts in the sender's language. */
export interface PushNotice {
  titleKey: TextKey;
  bodyKey?: TextKey | PluralKey;
  params?: Record<string, string | number>;
  fallbackTitle: string;
  fallbackBody: string;
}

/** Says which screen a tap opens: see `messaging/push/destination.ts`. */
type NoticeData = Record<string, unknown>;

// Callers don't wait for a notice, and a failed one is dropped: the work that it tells of doesn't depend on it.

function notifyUserI18n(userId: string, notice: PushNotice, data: NoticeData, category = 'crew'): void {
  const { titleKey, bodyKey, params = {}, fallbackTitle: title, fallbackBody: body } = notice;
  send({ user_id: userId, title_key: titleKey, body_key: bodyKey, params, title, body, data, category });
}

/** For texts that are the same in every language. */
function notifyUser(userId: string, title: string, body: string, data: NoticeData, category = 'crew'): void {
  send({ user_id: userId, title, body, data, category });
}

export const notifyCrewI18n = notifyUserI18n;
export const notifyCrew = notifyUser;

/** Tells the owner, whose user id is the business's id. */
export function notifyAdminI18n(notice: PushNotice, data: NoticeData, category?: string): void {
  const ownerId = getCachedBusinessId();
  if (ownerId) notifyUserI18n(ownerId, notice, data, category);
}

export function notifyAdmin(title: string, body: string, data: NoticeData, category?: string): void {
  const ownerId = getCachedBusinessId();
  if (ownerId) notifyUser(ownerId, title, body, data, category);
}

function send(body: Record<string, unknown>): void {
  getClient()
    .functions.invoke('send-push-notification', { body })
    .catch(() => {});
}
