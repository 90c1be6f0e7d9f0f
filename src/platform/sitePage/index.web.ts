import type { SitePage } from './types';

export const sitePage: SitePage = {
  address: () => new URL(window.location.href),
  setTitle: (title) => void (document.title = title),
  goTo: (url) => window.location.assign(url),
  onReturn(listener) {
    const onShow = ({ persisted }: PageTransitionEvent) => persisted && listener();
    window.addEventListener('pageshow', onShow);
    return () => window.removeEventListener('pageshow', onShow);
  },
};
