import { keep, readKept } from '../simulatedPhone/kept';
import { forIphone } from './forIphone';
import type { Links } from './types';

const WEB = /^https?:/i;
const OTHER_APPS = /^(tel|sms|mailto):/i;

export const links: Links = {
  canOpen: async (url) => WEB.test(url) || OTHER_APPS.test(url),
  async open(url) {
    if (OTHER_APPS.test(url)) return leaveFor(isIphoneOrIpad() ? forIphone(url) : url);
    if (!WEB.test(url)) throw new Error(`No web address: ${url}`);
    // Not `noopener`, with which `window.open` returns null even if a window opened.
    const page = window.open(url);
    if (page) page.opener = null;
    // Safari opens no window if the app has waited for anything since the tap. Its Back shows the app as it was left.
    else leaveFor(url);
  },
  async openSettings() {
    const { settingsOpened = 0, ...app } = readKept('app');
    keep('app', { ...app, settingsOpened: settingsOpened + 1 });
  },
};

/** iPhones don't fire `beforeunload`. Without it, `backButton` goes back as a sheet closes, which stops the new page. */
function leaveFor(url: string): void {
  dispatchEvent(new Event('beforeunload'));
  window.location.href = url;
}

/** Safari on an iPad names a Mac, but no Mac has a touch screen. */
const isIphoneOrIpad = () =>
  /iPhone|iPad/.test(navigator.userAgent) ||
  (/Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1);
