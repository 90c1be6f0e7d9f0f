import { NavigationContext } from '@react-navigation/native';
import { use, useEffect, useEffectEvent } from 'react';
import { useRefetchOnAppWake } from './appWake';
import { useLoad } from './ui/useLoad';

/** `useLoad` for what a screen shows. Loads again whenever that may be outdated: see `useReloadOnReturn`. */
export function useScreenLoad<Data>(...args: Parameters<typeof useLoad<Data>>) {
  const loaded = useLoad(...args);
  useReloadOnReturn(loaded.reload);
  return loaded;
}

/**
 * Calls `reload` on the return to the screen or to the app, when the network is back, and when changes that waited on
 * the phone were sent. `reload` must leave what is on show until the new data is there.
 */
export function useReloadOnReturn(reload: () => unknown): void {
  const screen = use(NavigationContext);
  useOnScreenReturn(reload);
  // A covered screen loads once the user comes back to it. One that opens has just loaded.
  useRefetchOnAppWake(
    () => screen?.isFocused() !== false && reload(),
    () => {},
  );
}

/** Runs the action when the user comes back to the screen, but not when the screen opens. */
export function useOnScreenReturn(action: () => unknown): void {
  // Undefined for a view outside of the screens, which no screen covers.
  const screen = use(NavigationContext);
  const onReturn = useEffectEvent(action);
  useEffect(() => {
    let hasLeft = false;
    const stops = [
      screen?.addListener('blur', () => void (hasLeft = true)),
      screen?.addListener('focus', () => {
        if (hasLeft) onReturn();
      }),
    ];
    return () => stops.forEach((stop) => stop?.());
  }, [screen]);
}
