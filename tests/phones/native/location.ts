import type { LocationRegion, LocationTaskOptions } from 'expo-location';
import type { TaskManagerTaskBody } from 'expo-task-manager';
import { NativeModules, Platform } from 'react-native';

// Plays the part of a phone's system that watches regions, and tells the app's tasks where the phone is.

interface Watched {
  task: string;
  region: LocationRegion;
  isInside?: boolean;
}

export const user = {
  allows: 'nothing' as 'nothing' | 'foreground' | 'always',
  isExact: true,
  isLocationOn: true,
};
/** Whether the app was built with the permissions that it needs on Android. */
export const build = { holdsPermissions: true };

/** Whether the app was open when the phone noticed something. Only an iPhone says so. */
export const app = { state: 'active' as 'active' | 'background' };
export const finished: string[] = [];

const METRES_PER_DEGREE = 111_320;
let latitude = 0;
let watched: Watched[] = [];
const registered = new Map<string, { regions: LocationRegion[] } | LocationTaskOptions>();
let listener: ((body: TaskManagerTaskBody) => void) | undefined;
/** What the phone has to tell an app whose code doesn't run yet. */
const waiting: TaskManagerTaskBody[] = [];

function tell(taskName: string, data: object | null, error: TaskManagerTaskBody['error'] = null): void {
  const appState = Platform.OS === 'ios' ? app.state : undefined;
  const body = { data, error, executionInfo: { taskName, eventId: 'event', appState } };
  if (listener) listener(body);
  else waiting.push(body);
}

export function movePhone(to: number): void {
  latitude = to;
  compare();
}

/** An iPhone that has lost its place says that it has left each region, in the state "unknown". */
export function losePlace(): void {
  for (const { task, region } of watched) tell(task, { eventType: 2, region: { ...region, state: 0 } });
}

/** Tells the tasks where the phone is, as the system does at each interval. */
export function tellPlace(): void {
  for (const [task, options] of registered) {
    // A phone that stands still only tells tasks whose `distanceInterval` is 0. Android's default is up to 3 km.
    if ('regions' in options || (options.distanceInterval ?? 3000) > 0) continue;
    tell(task, { locations: [position()] });
  }
}

/** Wakes a task without data, or with the error that the phone couldn't find its place. */
export const wake = (task: string, error?: TaskManagerTaskBody['error']) => tell(task, null, error);

/** Without its location an iPhone only reports an error. Android also drops all regions, for good. */
export function switchLocation(isOn: boolean): void {
  user.isLocationOn = isOn;
  if (isOn) return;
  const tasks = new Set(watched.map(({ task }) => task));
  if (Platform.OS === 'android') watched = [];
  for (const task of tasks) wake(task, { code: 0, message: 'Geofencing not available.' });
}

const position = () => ({
  coords: { latitude, longitude: 0, accuracy: 5, speed: 0 },
  timestamp: Date.now(),
});

function compare(): void {
  for (const entry of watched) {
    const { task, region } = entry;
    const isInside = Math.abs(region.latitude - latitude) * METRES_PER_DEGREE <= region.radius;
    if (isInside === entry.isInside) continue;
    entry.isInside = isInside;
    const state = isInside ? 1 : 2;
    tell(task, { eventType: state, region: { ...region, state } });
  }
}

const permission = (granted: boolean) => ({
  granted,
  canAskAgain: true,
  ...(Platform.OS === 'ios'
    ? { ios: { accuracy: user.isExact ? 'full' : 'reduced' } }
    : { android: { accuracy: user.isExact ? 'fine' : 'coarse' } }),
});
const foreground = async () => permission(user.allows !== 'nothing');
const background = async () => permission(user.allows === 'always');

export const ExpoLocation = {
  getForegroundPermissionsAsync: foreground,
  requestForegroundPermissionsAsync: foreground,
  getBackgroundPermissionsAsync: background,
  requestBackgroundPermissionsAsync: background,
  hasServicesEnabledAsync: async () => user.isLocationOn,
  getLastKnownPositionAsync: async () => null,
  getCurrentPositionAsync: async () => position(),
  async startLocationUpdatesAsync(task: string, options: LocationTaskOptions) {
    if (user.allows === 'nothing') throw new Error('Not allowed');
    registered.set(task, options);
  },
  async startGeofencingAsync(task: string, options: { regions: LocationRegion[] }) {
    if (user.allows !== 'always') throw new Error('Not allowed in the background');
    registered.set(task, options);
    // On iOS the regions of all tasks are one list, which a registration begins anew.
    const others = Platform.OS === 'ios' ? [] : watched.filter((entry) => entry.task !== task);
    watched = [...others, ...options.regions.map((region) => ({ task, region }))];
    setTimeout(compare);
  },
};

NativeModules.PermissionsAndroid = { checkPermission: async () => build.holdsPermissions };

export const ExpoTaskManager = {
  __expo_module_name__: 'ExpoTaskManager',
  EVENT_NAME: 'TaskManager.executeTask',
  addListener(_name: string, own: typeof listener) {
    // Waits until all code is loaded.
    setTimeout(() => {
      listener = own;
      waiting.splice(0).forEach(own!);
    });
  },
  notifyTaskFinishedAsync: async (task: string) => void finished.push(task),
  isTaskRegisteredAsync: async (task: string) => registered.has(task),
  getTaskOptionsAsync: async (task: string) => registered.get(task) ?? null,
  async unregisterTaskAsync(task: string) {
    if (!registered.delete(task)) throw new Error(`Task '${task}' not found`);
    watched = watched.filter((entry) => entry.task !== task);
  },
};
