import type { SitePage } from './types';

export const sitePage: SitePage = {
  address: () => new URL(window.location.href),
  setTitle: (title) => void (document.title = title),
  goTo: (url) => window.location.assign(url),
  rename: (address) => window.history.replaceState(null, '', address),
  stepTo: (address) => window.history.pushState(null, '', address),
  onStep(listener) {
    window.addEventListener('popstate', listener);
    return () => window.removeEventListener('popstate', listener);
  },
  keep: (key, text) => (text === null ? sessionStorage.removeItem(key) : sessionStorage.setItem(key, text)),
  kept: (key) => sessionStorage.getItem(key),
  print: () => window.print(),
  printWhole() {
    const style = document.createElement('style');
    // Buttons aren't printed, except those with `aria-expanded`, which also show an amount or a period.
    style.textContent = `@media print {
      :has([role=main]) { display: block !important; height: auto !important; overflow: visible !important }
      [role=main] [role=button]:not([aria-expanded]), [role=main] input { display: none !important }
      [role=main] :has(> img) { print-color-adjust: exact }
      /* Where a page ends within a flex box, Safari prints lines over each other. */
      :has([role=article]), [role=article], [role=article] > div { display: block !important }
      :has(> [role=article]) [dir=auto] { display: block; margin-bottom: 8px }
      [role=article] > div { margin-bottom: 8px }
    }`;
    document.head.append(style);
  },
  onReturn(listener) {
    const onShow = ({ persisted }: PageTransitionEvent) => persisted && listener();
    const onSeen = () => document.visibilityState === 'visible' && listener();
    window.addEventListener('pageshow', onShow);
    document.addEventListener('visibilitychange', onSeen);
    return () => {
      window.removeEventListener('pageshow', onShow);
      document.removeEventListener('visibilitychange', onSeen);
    };
  },
};
