import * as Location from 'expo-location';
import * as TaskManager from 'expo-task-manager';
import type { LocationUpdates, UpdateSettings } from './types';

interface Delivery {
  locations?: Location.LocationObject[];
}

export const locationUpdates: LocationUpdates | null = {
  onFixes(task, listener) {
    TaskManager.defineTask<Delivery | null>(task, async ({ data, error }) => {
      if (error) return;
      await listener((data?.locations ?? []).map(({ coords, timestamp }) => ({ ...coords, timestamp })));
    });
  },
  start: (task, settings) => Location.startLocationUpdatesAsync(task, optionsOf(settings)),
  async stop(task) {
    if (await TaskManager.isTaskRegisteredAsync(task)) await TaskManager.unregisterTaskAsync(task);
  },
  async running(task) {
    const options = await TaskManager.getTaskOptionsAsync<Location.LocationTaskOptions | null>(task);
    return options && { hasNotice: !!options.foregroundService };
  },
};

function optionsOf(settings: UpdateSettings): Location.LocationTaskOptions {
  const { accuracy, everyMs, gatherMs, isDriving, notice } = settings;
  return {
    accuracy: accuracy === 'high' ? Location.Accuracy.High : Location.Accuracy.Low,
    // At low accuracy, Android by default reports a position only after the phone has moved a kilometre. With 0, a
    // phone that doesn't move is reported too.
    distanceInterval: 0,
    timeInterval: everyMs,
    ...(gatherMs && { deferredUpdatesInterval: gatherMs }),
    ...(isDriving && {
      activityType: Location.ActivityType.AutomotiveNavigation,
      pausesUpdatesAutomatically: false,
      showsBackgroundLocationIndicator: true,
    }),
    ...(notice && {
      foregroundService: {
        notificationTitle: notice.title,
        notificationBody: notice.body,
        killServiceOnDestroy: false,
      },
    }),
  };
}
