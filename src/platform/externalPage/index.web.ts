import type { PageOutcome, ExternalPage } from './types';

/** An empty page of ours that replaces the deep link, which browsers can't open. */
const LANDING = '/auth-callback.html';
const LOOK_MS = 200;

let page: Window | null = null;

const openWindow = (url: string) => window.open(url, '_blank', 'popup,width=480,height=720');

export const externalPage: ExternalPage = {
  async open(url, returnAddress) {
    const landing = new URL(LANDING, window.location.href).href;
    const target = url.replaceAll(encodeURIComponent(returnAddress), encodeURIComponent(landing));
    const left = addressOf(page);
    // Browsers open a window only after a tap. A sign-in's second page opens without a tap, so it reuses the window.
    if (page && !page.closed) page.location.href = target;
    else page = openWindow(target);
    if (!page) throw new Error('The browser did not open the page');

    return new Promise<PageOutcome>((resolve) => {
      const timer = setInterval(() => {
        const address = addressOf(page);
        const hasReturned = address !== left && address?.startsWith(landing);
        if (!hasReturned && !page?.closed) return;
        clearInterval(timer);
        resolve(
          hasReturned
            ? { type: 'success', url: returnAddress + address!.slice(landing.length) }
            : { type: 'dismiss' },
        );
      }, LOOK_MS);
    });
  },
  prepare() {
    page = openWindow('');
  },
  close() {
    page?.close();
    page = null;
  },
};

/** Undefined while the window shows another site's page. */
function addressOf(window: Window | null): string | undefined {
  try {
    return window?.location.href;
  } catch {
    return undefined;
  }
}
