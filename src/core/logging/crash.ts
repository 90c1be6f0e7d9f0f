import type { Session } from '@supabase/supabase-js';
import { getRegion } from '@/core/backend/state';
import { getCachedBusinessId, getCachedCountry, getCachedRole, getCachedUserId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { withoutPersons } from '@/i18n/messages';
import { crashService } from '@/platform/crashes';
import { updates } from '@/platform/updates';
import { logger } from './logger';

let isStarted = false;

/** Call this at the app's start. Without the crash service or its address, a build reports no crashes. */
export function initCrashReporting(): void {
  if (isStarted || !crashService) return;
  const { updateId, isEmbedded, channel, runtimeVersion } = updates.installed;
  try {
    crashService.start({
      address: buildSettings.crashReportAddress(),
      environment: channel ?? 'development',
      tracedShare: 0.1,
      tags: {
        ota_update: (!isEmbedded && updateId) || 'embedded',
        ota_channel: channel ?? 'none',
        runtime: runtimeVersion ?? 'unknown',
      },
      currentTags: () => ({
        user_id: getCachedUserId() ?? 'signed-out',
        business_id: getCachedBusinessId() ?? 'none',
        role: getCachedRole() ?? 'unknown',
        country: getCachedCountry() ?? 'unknown',
        region: getRegion(),
      }),
    });
    isStarted = true;
  } catch {
    // The app works without crash reports.
  }
}

export function captureError(error: unknown, extra?: Record<string, unknown>): void {
  if (!isStarted) return;
  try {
    crashService?.capture(error, extra);
  } catch {
    // A failure to report must not stop the caller.
  }
}

type ReadSession = () => Promise<{ data: { session: Session | null }; error: unknown }>;

/** The user's access token for a report. Null if nobody is signed in, or if the session can't be read in time. */
export async function reportAccessToken(getSession: ReadSession, ms = 8000): Promise<string | null> {
  try {
    const { data, error } = await withTimeout(getSession(), ms);
    return (!error && data.session?.access_token) || null;
  } catch {
    return null;
  }
}

const ERROR_WORDS = new RegExp(
  "\\b(?:error|fail|failed|failure|couldn't|could not|can't|cannot|unable|wrong|problem|not saved|didn't" +
    '|did not|try again|unavailable|denied|invalid|expired|time out|timed out|offline)\\b',
  'i',
);

/** Signs of a fault in our code: messages of JavaScript engines and of React, and values such as "undefined". */
const FAULT_SIGNS = new RegExp(
  "cannot (?:read|set) propert|is not a (?:function|constructor)|is not defined|property '.*' doesn't exist" +
    '|cannot be used as a constructor|is not callable|is not iterable|unexpected token|JSON parse error' +
    '|maximum call stack|out of memory|invalid hook call|rendered (?:more|fewer) hooks|too many re-renders' +
    '|maximum update depth|minified react error|\\b(?:undefined|null|NaN)\\b|\\[object \\w+\\]',
  'i',
);

export const looksLikeError = (title = '', message = ''): boolean =>
  ERROR_WORDS.test(title) || ERROR_WORDS.test(message) || FAULT_SIGNS.test(message);

export const classifyUserVisibleError = (text: string) =>
  FAULT_SIGNS.test(text) ? 'client_bug' : 'user_visible_error';

const SAME_TEXT_MS = 60_000;
const MOST_REMEMBERED = 200;
const loggedAt = new Map<string, number>();

/** Logs an error that was shown to the user. Returns false if the same text was logged shortly before. */
export function reportUserVisibleError(
  surface: 'dialog' | 'toast',
  title?: string,
  message?: string,
  now = Date.now(),
): boolean {
  const shown = [title, message].filter(Boolean).join(' · ');
  const text = withoutPersons(shown).replace(/\s+/g, ' ').trim().slice(0, 200);
  if (text.length < 4) return false;
  const key = `${surface}|${text}`;
  if (now - (loggedAt.get(key) ?? -Infinity) < SAME_TEXT_MS) return false;
  loggedAt.set(key, now);
  if (loggedAt.size > MOST_REMEMBERED) loggedAt.delete(loggedAt.keys().next().value!);
  logger.logEvent('user_visible_error', {
    surface,
    message: text,
    classification: classifyUserVisibleError(shown),
  });
  return true;
}
