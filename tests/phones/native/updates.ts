import { jest } from '@jest/globals';

// A build that listens for updates of its code. None is published unless a test does it.

const RUNNING = '00000000-0000-4000-8000-0000000000a1';

let published: string | null = null;
let tell: ((event: object) => void) | undefined;
let changes = 0;

export const publishUpdate = (id: string): void => void (published = id);

export const ExpoUpdates = {
  isEnabled: true,
  // Tests run the app in development, where updates are off otherwise.
  shouldDeferToNativeForAPIMethodAvailabilityInDevelopment: true,
  updateId: RUNNING,
  channel: 'testing',
  runtimeVersion: '1',
  isEmbeddedLaunch: true,
  isEmergencyLaunch: false,
  emergencyLaunchReason: null,
  initialContext: { sequenceNumber: 0, isUpdatePending: false, isRestarting: false },
  addListener(_name: string, listener: typeof tell) {
    tell = listener;
  },
  checkForUpdateAsync: async () =>
    published
      ? { isAvailable: true, isRollBackToEmbedded: false, manifestString: JSON.stringify({ id: published }) }
      : { isAvailable: false, isRollBackToEmbedded: false, reason: 'noUpdateAvailableOnServer' },
  async fetchUpdateAsync() {
    const manifestString = JSON.stringify({ id: published });
    tell?.({
      context: {
        sequenceNumber: ++changes,
        isUpdatePending: true,
        isRestarting: false,
        downloadedManifestString: manifestString,
      },
    });
    return { isNew: true, isRollBackToEmbedded: false, manifestString };
  },
  reload: jest.fn(async () => {}),
};
