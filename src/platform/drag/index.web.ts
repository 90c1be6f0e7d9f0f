import type { CancelPress } from './types';

const EVENTS = ['click', 'pointerdown', 'keydown'];

/**
 * A mouse clicks what it was pressed on, however far it has dragged it, and a long touch clicks whatever lies
 * under it by then. A finger's drag ends without a click, so the next press ends the watch too.
 */
export const cancelPress: CancelPress = () => {
  function onNext(event: Event): void {
    if (event.type === 'click') event.stopPropagation();
    for (const type of EVENTS) window.removeEventListener(type, onNext, true);
  }
  for (const type of EVENTS) window.addEventListener(type, onNext, true);
};
