import { openAuthSessionAsync, openBrowserAsync } from 'expo-web-browser';
import { Linking, Platform } from 'react-native';
import { onAppStateChange } from '../appState';
import { openSystemSheet } from '../layers';
import type { PageOutcome, ExternalPage } from './types';

export const externalPage: ExternalPage = {
  open: (url, returnAddress) =>
    Platform.OS === 'ios'
      ? openSystemSheet(() => openAuthSessionAsync(url, returnAddress))
      : openTab(url, returnAddress),
  prepare() {},
  close() {}, // it closes by itself when it returns
};

/** The deep link can arrive a little after the app is in front again. */
const LINK_MS = 1000;

/**
 * Android doesn't report how a browser's tab ended. The package's own workaround reports a cancelled sign-in if the app
 * comes to the front before the link arrives.
 */
function openTab(url: string, returnAddress: string): Promise<PageOutcome> {
  return new Promise((resolve, reject) => {
    let timer: ReturnType<typeof setTimeout>;
    const link = Linking.addEventListener('url', (event) => {
      if (event.url.startsWith(returnAddress)) end(() => resolve({ type: 'success', url: event.url }));
    });
    const stopWatching = onAppStateChange((state) => {
      clearTimeout(timer);
      if (state === 'active') timer = setTimeout(() => end(() => resolve({ type: 'dismiss' })), LINK_MS);
    });
    function end(settle: () => void): void {
      clearTimeout(timer);
      link.remove();
      stopWatching();
      settle();
    }
    // In a task of its own, the tab would stay open behind the app.
    openBrowserAsync(url, { createTask: false }).catch((error: Error) => end(() => reject(error)));
  });
}
