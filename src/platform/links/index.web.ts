import { keep, readKept } from '../simulatedPhone/kept';
import { forIphone } from './forIphone';
import type { Links } from './types';

const WEB = /^https?:/i;
const OTHER_APPS = /^(tel|sms|mailto):/i;

export const links: Links = {
  canOpen: async (url) => WEB.test(url) || OTHER_APPS.test(url),
  async open(url) {
    if (OTHER_APPS.test(url)) {
      window.location.href = isIphoneOrIpad() ? forIphone(url) : url;
      return;
    }
    // Not `noopener`, with which `window.open` returns null even if a window opened.
    const page = WEB.test(url) ? window.open(url) : null;
    if (!page) throw new Error('The browser did not open the address');
    page.opener = null;
  },
  async openSettings() {
    const { settingsOpened = 0, ...app } = readKept('app');
    keep('app', { ...app, settingsOpened: settingsOpened + 1 });
  },
};

/** Safari on an iPad names a Mac, but no Mac has a touch screen. */
const isIphoneOrIpad = () =>
  /iPhone|iPad/.test(navigator.userAgent) ||
  (/Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1);
