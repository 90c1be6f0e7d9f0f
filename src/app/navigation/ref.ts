import { CommonActions, createNavigationContainerRef, StackActions } from '@react-navigation/native';
import type { RouteName, Routes } from './routes';

// Navigation for code that holds no screen: the menu, and taps on notifications and alerts.

export const navigationRef = createNavigationContainerRef<Routes>();

/** Returns to a screen that is open, so that ways to and fro don't pile up screens; else opens it. */
export const openScreen = <Name extends RouteName>(name: Name, params?: Routes[Name]): void =>
  navigateFromNotification(name, params);

/** The same by a name from a notification or an alert. Before the screens are up, nothing happens. */
export function navigateFromNotification(name: string, params?: object): void {
  if (!navigationRef.isReady()) return;
  navigationRef.dispatch(CommonActions.navigate(name, params, { pop: true }));
}

/** Opens one more screen of that name, if the signed-in member has it. */
export function pushFromNotification(name: string, params?: object): void {
  if (!navigationRef.isReady()) return;
  const offered: readonly string[] = navigationRef.getRootState()?.routeNames ?? [];
  if (offered.includes(name)) navigationRef.dispatch(StackActions.push(name, params));
}

/** What a tap opens. The tap can come before the view that opens it is there. */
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
