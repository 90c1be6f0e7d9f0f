import { navigationRef } from '@/app/navigation/ref';
import { getAppState } from '@/platform/appState';
import { getExclusiveWork } from './exclusiveWork';
import { settingsStore } from './store';

/** Whether the member still looks at the settings: nobody else may have the app restart under their hands. */
export const isSettingsInFront = (): boolean =>
  navigationRef.getCurrentRoute()?.name === 'Settings' && getAppState() === 'active';

/** Saves what waits in the owner's settings. False keeps the app running. */
export const prepareToRestartForUpdate = async (): Promise<boolean> =>
  !getExclusiveWork().isUploadingLogo && (await settingsStore().saveAll()) && isSettingsInFront();
