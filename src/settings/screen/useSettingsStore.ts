import { useEffect, useState, useSyncExternalStore } from 'react';
import { useReloadOnReturn } from '@/app/useScreenLoad';
import { onAppStateChange } from '@/platform/appState';
import type { SettingsState, SettingsStore } from '../types';
import { settingsStore } from './store';

/** For any component of the settings. The screen itself keeps them fresh with `useFreshSettings`. */
export function useSettingsStore(): { store: SettingsStore; settings: SettingsState } {
  const [store] = useState(settingsStore);
  return { store, settings: useSyncExternalStore(store.subscribe, store.get) };
}

/**
 * Loads the settings when the screen opens and on each return. Saves waiting edits when it closes, and when the app leaves
 * the front: phones stop its timers there, and may end it.
 */
export function useFreshSettings({ fetchInitialData, leave, runSettingsSave }: SettingsStore): void {
  useEffect(() => {
    void fetchInitialData();
    return leave;
  }, [fetchInitialData, leave]);
  useEffect(
    () => onAppStateChange((state) => state === 'background' && void runSettingsSave()),
    [runSettingsSave],
  );
  useReloadOnReturn(fetchInitialData);
}
