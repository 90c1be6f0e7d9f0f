import { Linking } from 'react-native';
import { onAppStateChange } from '../appState';
import type { PageOutcome, SignInPage } from './types';

/** The deep link can arrive a little after the app is in front again. */
const LINK_MS = 1000;

export const signInPage: SignInPage = {
  open: (url, returnAddress) =>
    new Promise<PageOutcome>((resolve, reject) => {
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
      Linking.openURL(url).catch((error: Error) => end(() => reject(error)));
    }),
  close() {},
};
