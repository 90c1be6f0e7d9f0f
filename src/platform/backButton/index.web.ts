import { openModals } from '../layers/openModals';
import type { BackButton, OpenScreen } from './types';

/**
 * How long `history.go` has to wait after a tap on a link that leads away. Called earlier, `history.go` would stop the
 * new page from loading, or the phone from dialling.
 */
const LEAVING_MS = 5000;

/** The entries of the browser's history are numbered from 1: one for each open screen, and then for each open modal. */
const entry = (): number => (window.history.state as { entry?: number } | null)?.entry ?? 1;

// These variables are outside of `backButton`, as a sign-out calls `backButton` again. The new call has to know if a
// `history.go` is still under way: a second one would make the browser leave the app.
let here = entry();
/**
 * The number of the last entry. Entries after `here` are used again before new ones are added: the browser's Back skips
 * entries that a page has added without a tap.
 */
let last = here;
/** The screens by entry, including those that Back has closed: Forward opens these again. */
let known: OpenScreen[] = [];
let isStepping = false;
let leftAt = -Infinity;

export const backButton: BackButton = (screens) => {
  function settle(): void {
    const open = screens.open();
    if (isStepping || !open.length) return;
    const ahead = open.every(({ key }, place) => known[place]?.key === key) ? known.slice(open.length) : [];
    known = openModals.count() ? open : [...open, ...ahead];

    const wanted = open.length + openModals.count();
    const step = Math.min(wanted, last) - here;
    if (step) return go(step);
    const path = screens.pathOf(open.at(-1)!.name);
    while (here < wanted) window.history.pushState({ entry: (here += 1) }, '', path);
    last = Math.max(last, here);
    const { pathname, search } = window.location;
    if (pathname + search !== path) window.history.replaceState({ entry: here }, '', path);
  }

  function go(step: number): void {
    if (Date.now() - leftAt < LEAVING_MS) return void setTimeout(settle, LEAVING_MS);
    isStepping = true;
    window.history.go(step);
  }

  function follow(): void {
    const before = here;
    here = entry();
    if (isStepping) {
      isStepping = false;
      return settle();
    }
    const open = screens.open().length;
    if (here > before) screens.reopen(known.slice(open, here));
    else if (openModals.count()) openModals.closeTop();
    else if (open > 1) screens.close(Math.max(open - here, 1));
    // Nothing is left to close, so this Back leaves the app.
    else return window.history.go(-here);
    // A screen or modal that refuses to close, or asks first, gets its entry back.
    setTimeout(settle);
  }

  const leaving = new AbortController();
  const { signal } = leaving;
  window.addEventListener('popstate', follow, { signal });
  const noteLeaving = () => {
    leftAt = Date.now();
    // If another page opens now, it replaces the entries after `here`. So they can't be used again when the user comes
    // back.
    last = here;
  };
  window.addEventListener('beforeunload', noteLeaving, { signal });
  // One tap may close a modal and open a screen.
  const soon = () => void setTimeout(settle);
  const stops = [openModals.onChange(soon), screens.onChange(soon)];
  soon();
  return () => {
    leaving.abort();
    for (const stop of stops) stop();
  };
};
