import { navigationRef } from '@/app/navigation/ref';
import { getAppState } from '@/platform/appState';
import { getExclusiveWork } from './exclusiveWork';
import { settingsStore } from './store';

/** Whether the settings are on screen. The app must not restart while the member uses another screen. */
export const isSettingsInFront = (): boolean =>
  navigationRef.getCurrentRoute()?.name === 'Settings' && getAppState() === 'active';

/** Returns false if the app must not restart. */
export const prepareToRestartForUpdate = async (): Promise<boolean> =>
  !getExclusiveWork().isUploadingLogo && (await settingsStore().saveAll()) && isSettingsInFront();
