import type { GetFocusedField, LeaveField, WatchKeyboard } from './types';

/** Browser bars are lower than this, and keyboards higher. */
const SMALLEST_KEYBOARD = 120;

// Some browsers don't report the keyboard, only which part of the page stays visible.
export const watchKeyboard: WatchKeyboard = (listener) => {
  const visible = window.visualViewport;
  if (!visible) return () => {};
  let isShown = false;
  const check = () => {
    const top = visible.offsetTop + visible.height;
    const covers = document.documentElement.clientHeight - top >= SMALLEST_KEYBOARD && visible.scale === 1;
    if (covers) listener({ phase: isShown ? 'moved' : 'shown', top });
    else if (isShown) listener({ phase: 'hidden' });
    isShown = covers;
  };
  visible.addEventListener('resize', check);
  return () => visible.removeEventListener('resize', check);
};

export const getFocusedField: GetFocusedField = (around) => {
  const field = document.activeElement;
  if (!field?.matches('input, textarea')) return null;
  if (around && !(around as unknown as Element).contains(field)) return null;
  return {
    measureInWindow(tell) {
      const { x, y, width, height } = field.getBoundingClientRect();
      tell(x, y, width, height);
    },
  };
};

export const leaveField: LeaveField = async () => {
  if (getFocusedField()) (document.activeElement as HTMLElement).blur();
};
