import type { IgnoreRelease } from './types';

// A browser takes a touch of up to half a second or more for a tap, and clicks what lies there by then.
export const ignoreRelease: IgnoreRelease = () => {
  const kinds = ['click', 'pointerdown', 'keydown'];
  function onNext(event: Event): void {
    if (event.type === 'click') event.stopPropagation();
    for (const kind of kinds) window.removeEventListener(kind, onNext, true);
  }
  for (const kind of kinds) window.addEventListener(kind, onNext, true);
};
