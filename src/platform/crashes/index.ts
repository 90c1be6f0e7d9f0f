import { captureException, init, setTags } from '@sentry/react-native';
import { NativeModules } from 'react-native';
import type { CrashService } from './types';

const service: CrashService = {
  start({ address, environment, tracedShare, tags, currentTags }) {
    init({
      dsn: address,
      environment,
      tracesSampleRate: tracedShare,
      beforeSend(event) {
        try {
          return { ...event, tags: { ...currentTags(), ...event.tags } };
        } catch {
          return event;
        }
      },
    });
    setTags(tags);
  },
  capture(error, extra) {
    captureException(error, { extra });
  },
};

/** Null when the app was built without the service's native part. */
export const crashService: CrashService | null = NativeModules.RNSentry ? service : null;
