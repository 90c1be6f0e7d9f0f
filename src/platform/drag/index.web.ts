import type { CancelPress } from './types';

const swallow = (click: Event) => click.stopPropagation();

/** A mouse clicks what it was pressed on, however far it has dragged it. */
export const cancelPress: CancelPress = () => {
  const watching = new AbortController();
  const options = { capture: true, signal: watching.signal };
  window.addEventListener('click', swallow, options);
  // The click follows the release at once; after a finger's drag there is none.
  window.addEventListener('pointerup', () => setTimeout(() => watching.abort()), options);
  window.addEventListener('pointerdown', () => watching.abort(), options);
  window.addEventListener('keydown', () => watching.abort(), options);
};
