import type { CancelPress } from './types';

const EVENTS = ['click', 'pointerdown', 'keydown'];

/**
 * Stops the click that browsers send after a drag by mouse, or a long touch. A drag by finger ends without a click, so
 * the next press also removes the listeners.
 */
export const cancelPress: CancelPress = () => {
  function onNext(event: Event): void {
    if (event.type === 'click') event.stopPropagation();
    for (const type of EVENTS) window.removeEventListener(type, onNext, true);
  }
  for (const type of EVENTS) window.addEventListener(type, onNext, true);
};
