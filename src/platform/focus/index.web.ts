import type { RefocusIfLost } from './types';

const isHidden = (element: Element) => getComputedStyle(element).visibility === 'hidden';

export const refocusIfLost: RefocusIfLost = () => {
  const { activeElement, body } = document;
  const modal = [...document.querySelectorAll<HTMLElement>('[aria-modal]')].at(-1);
  const isKept = activeElement !== body && (modal ?? body).contains(activeElement);
  if (isKept && !isHidden(activeElement!)) return;
  const headings = [...(modal ?? body).querySelectorAll<HTMLElement>('h1, h2, h3')];
  const place = headings.find((heading) => !isHidden(heading)) ?? modal;
  if (!place) return;
  place.tabIndex = -1;
  place.style.outline = 'none';
  place.focus({ preventScroll: true });
};
