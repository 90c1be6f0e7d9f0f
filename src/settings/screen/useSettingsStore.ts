import { useEffect, useState, useSyncExternalStore } from 'react';
import { useOnScreenReturn } from '@/app/ui/useOnScreenReturn';
import { useRefetchOnAppWake } from '@/app/appWake';
import type { SettingsState, SettingsStore } from '../types';
import { settingsStore } from './store';

/** For any component of the settings. The screen itself keeps them fresh with `useFreshSettings`. */
export function useSettingsStore(): { store: SettingsStore; settings: SettingsState } {
  const [store] = useState(settingsStore);
  return { store, settings: useSyncExternalStore(store.subscribe, store.get) };
}

/**
 * Loads the settings when the screen opens, when the app wakes, and when the owner returns from another screen, which
 * may have changed them. Saves waiting edits when the screen closes.
 */
export function useFreshSettings({ fetchInitialData, leave }: SettingsStore): void {
  useEffect(() => {
    void fetchInitialData();
    return leave;
  }, [fetchInitialData, leave]);
  useOnScreenReturn(fetchInitialData);
  useRefetchOnAppWake(fetchInitialData);
}
