const LIFTED = ['touchend', 'touchcancel'];

/**
 * In a browser, calls back when the finger is lifted that has just touched this element. Listen here and not around
 * it: an element that a reload takes off the page meanwhile still hears of its touch, but nothing around it does.
 */
export function onceLifted(touched: EventTarget, onLift: (event: Event) => void): void {
  const touch = new AbortController();
  const end = (event: Event) => {
    touch.abort();
    onLift(event);
  };
  for (const type of LIFTED) touched.addEventListener(type, end, { signal: touch.signal, passive: true });
}
