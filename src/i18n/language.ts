import { useSyncExternalStore } from 'react';
import { getClient } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { dataOf, withTimeout } from '@/core/net';
import { createListeners } from '@/core/store';
import { getDeviceLocales } from '@/platform/locale';
import { storage } from '@/platform/storage';
import { getLanguage, setLookupLanguage, SUPPORTED_LANGUAGES, type Language } from './messages';

const KEY = 'tavrel.language';
const PROFILE_MS = 8000;
/** The phone's storage must not hold up the start. */
const DEVICE_MS = 2000;

const listeners = createListeners();

const isSupported = (value: unknown): value is Language => SUPPORTED_LANGUAGES.includes(value as Language);

export const languageFromDevice = (code?: string | null): Language =>
  code?.toLowerCase().startsWith('es') ? 'es' : 'en';

/** Takes the language that was chosen on this device, else the device's own. */
export async function hydrateLanguage(): Promise<Language> {
  const stored = await withTimeout(storage.get(KEY), DEVICE_MS).catch(() => null);
  change(isSupported(stored) ? stored : deviceLanguage());
  return getLanguage();
}

function deviceLanguage(): Language {
  try {
    return languageFromDevice(getDeviceLocales()[0]?.languageCode);
  } catch {
    return 'en';
  }
}

export async function setLanguage(language: Language): Promise<void> {
  if (!isSupported(language)) return;
  change(language);
  await storage.set(KEY, language).catch(() => {});
}

function change(language: Language): void {
  setLookupLanguage(language);
  listeners.notify();
}

/**
 * Calls the listener when the language changes, for code that stores translated texts. Returns a function that
 * unsubscribes.
 */
export const subscribeLanguage = listeners.subscribe;

/**
 * Renders the view again when the language changes. Only views outside of the screens or behind a `memo` need this: the
 * navigator does it for all screens.
 */
export const useLanguage = (): Language => useSyncExternalStore(subscribeLanguage, getLanguage);

interface Mirror {
  stop: () => void;
  /** The language that the profile is known to have. */
  written?: Language;
}

let mirror: Mirror | undefined;
let lastWrite = Promise.resolve();

/** Keeps the app's language in the signed-in user's profile, for the messages that the backend sends them. */
export function startLanguageSync(): void {
  if (mirror) return;
  mirror = { stop: subscribeLanguage(writeToProfile) };
  writeToProfile();
}

export function stopLanguageSync(): void {
  mirror?.stop();
  mirror = undefined;
}

/** Queues a write. It reads the language only when it begins, so the profile ends on the latest choice. */
function writeToProfile(): void {
  const write = async () => {
    const userId = getCachedUserId();
    const language = getLanguage();
    const current = mirror;
    if (!current || !userId || language === current.written) return;
    // A failed write may still have reached the database.
    current.written = undefined;
    const answer = Promise.resolve(getClient().from('profiles').update({ language }).eq('id', userId));
    try {
      await dataOf(answer, PROFILE_MS);
      current.written = language;
    } finally {
      // A write that timed out can still arrive, and the next one must not overtake it.
      await answer;
    }
  };
  // After a failure the next change tries again.
  lastWrite = lastWrite.then(write).catch(() => {});
}
