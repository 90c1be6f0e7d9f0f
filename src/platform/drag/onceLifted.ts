const LIFTED = ['touchend', 'touchcancel'];

/**
 * In a browser, calls `onLift` when the finger that has just touched this element is lifted. Pass the touched element
 * itself: if a reload removes it from the page, it still gets its touch events, but its parents don't.
 */
export function onceLifted(touched: EventTarget, onLift: (event: Event) => void): void {
  const touch = new AbortController();
  const end = (event: Event) => {
    touch.abort();
    onLift(event);
  };
  for (const type of LIFTED) touched.addEventListener(type, end, { signal: touch.signal, passive: true });
}
