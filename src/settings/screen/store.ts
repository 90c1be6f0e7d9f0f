import type { SettingsStore } from '../types';

/** The signed-in owner's settings. They stay as long as an edit waits to be saved, also while no screen shows them. */
export function settingsStore(): SettingsStore {
  throw new Error('not built yet');
}
