import { AppState, type AppStateStatus } from 'react-native';

/** "active" in the foreground. A browser's tab is in the "background" while it can't be seen. */
export const getAppState = () => AppState.currentState as AppStateStatus;

export function onAppStateChange(listener: (state: AppStateStatus) => void): () => void {
  const subscription = AppState.addEventListener('change', listener);
  return () => subscription.remove();
}
