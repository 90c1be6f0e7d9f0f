import { CommonActions, createNavigationContainerRef, StackActions } from '@react-navigation/native';
import type { Routes } from './routes';

// Navigation for code that holds no screen: taps on notifications and alerts.

export const navigationRef = createNavigationContainerRef<Routes>();

/** The name comes from a notification or an alert. Before the screens are up, nothing happens. */
export function navigateFromNotification(name: string, params?: object): void {
  if (navigationRef.isReady()) navigationRef.dispatch(CommonActions.navigate({ name, params }));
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
