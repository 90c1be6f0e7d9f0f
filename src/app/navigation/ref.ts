import { CommonActions, createNavigationContainerRef, StackActions } from '@react-navigation/native';
import type { RouteName, Routes } from './routes';

// Navigation for code that isn't a screen, such as the menu, and taps on notifications.

export const navigationRef = createNavigationContainerRef<Routes>();

/** Goes back to the screen if it is open already, so that screens don't pile up. Otherwise opens it. */
export const openScreen = <Name extends RouteName>(name: Name, params?: Routes[Name]): void =>
  navigateFromNotification(name, params);

/** Like `openScreen`, for a name from a notification or an alert. Does nothing before the screens are mounted. */
export function navigateFromNotification(name: string, params?: object): void {
  if (!navigationRef.isReady()) return;
  navigationRef.dispatch(CommonActions.navigate(name, params, { pop: true }));
}

/** Opens the screen on top, even if it is open already. Does nothing if the member's role doesn't have it. */
export function pushFromNotification(name: string, params?: object): void {
  if (!navigationRef.isReady()) return;
  const offered: readonly string[] = navigationRef.getRootState()?.routeNames ?? [];
  if (offered.includes(name)) navigationRef.dispatch(StackActions.push(name, params));
}

/** Like `openScreen`, but "Back" always returns to the present screen. For links inside a screen, such as a report. */
export function openOnTop<Name extends RouteName>(name: Name, params?: Routes[Name]): void {
  // Unlike a push, this does nothing if the screen is on top already, as at the second tap of a double tap.
  if (navigationRef.isReady()) navigationRef.dispatch(CommonActions.navigate(name, params));
}

/** Lets a tap open a view that isn't mounted yet: the view opens as soon as it registers. */
function createOpener() {
  let opener: (() => void) | undefined;
  let isWanted = false;
  const register = (next: () => void): void => {
    opener = next;
    if (isWanted) next();
    isWanted = false;
  };
  const open = (): void => {
    if (opener) opener();
    else isWanted = true;
  };
  return [register, open] as const;
}

export const [registerOpenWhatsNew, openWhatsNewFromNotification] = createOpener();

/** For the thread with our support people in the help chat. */
export const [registerOpenSupportThread, openSupportThreadFromNotification] = createOpener();
