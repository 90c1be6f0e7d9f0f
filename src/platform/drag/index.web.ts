import type { CancelPress } from './types';

const EVENTS = ['click', 'pointerdown', 'keydown'];

/**
 * Stops the next click. After a drag, a mouse still clicks the element on which it was pressed, and a long touch what
 * lies under it by then. A finger's drag ends without a click, so the next press ends this too.
 */
export const cancelPress: CancelPress = () => {
  function onNext(event: Event): void {
    if (event.type === 'click') event.stopPropagation();
    for (const type of EVENTS) window.removeEventListener(type, onNext, true);
  }
  for (const type of EVENTS) window.addEventListener(type, onNext, true);
};
