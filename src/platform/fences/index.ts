import * as Location from 'expo-location';
import * as TaskManager from 'expo-task-manager';
import { Platform } from 'react-native';
import { getAppState } from '../appState';
import { exclusively } from '../lock';
import type { Crossing, Fence, Fences } from './types';

const isIos = Platform.OS === 'ios';

// On an iPhone, changing the fences of one system task removes the fences of all other system tasks. So there, all
// tasks of the app share one system task, and the id of each region begins with the name of the app's task.
const SHARED_TASK = 'tavrel-fences';
const systemTask = (task: string) => (isIos ? SHARED_TASK : task);
const prefixOf = (task: string) => (isIos ? `${task}/` : '');

type Region = Omit<Fence, 'id'> & { identifier: string };
interface Event {
  /** Missing when the system reports an error. */
  region?: Region & { state: Location.GeofencingRegionState };
}

const listeners = new Map<string, (crossing: Crossing) => Promise<void>>();
const dropListeners = new Map<string, Parameters<Fences['onDropped']>[1]>();
/** The tasks whose fences Android has dropped. It still lists these fences in the task's options. */
const dropped = new Set<string>();
/** The last report of each region. An iPhone reports all regions again when the fences of one task are registered. */
const reported = new Map<string, Crossing['type']>();

export const fences: Fences | null = {
  limit: isIos ? 20 : 100,
  // An iPhone gives 10 seconds, and starting the code takes up to two of them.
  awakeMs: isIos ? 8000 : 13_000,
  onCrossing(task, listener) {
    listeners.set(task, listener);
    TaskManager.defineTask(systemTask(task), report);
  },
  onDropped: (task, listener) => void dropListeners.set(task, listener),
  watch: (task, own) =>
    exclusively('fences', async () => {
      const others = await regionsOfOthers(task);
      for (const { id } of own) reported.delete(prefixOf(task) + id);
      await Location.startGeofencingAsync(systemTask(task), [
        ...own.map((fence) => regionOf(task, fence)),
        ...others,
      ]);
      dropped.delete(task);
    }),
  stop: (task) =>
    exclusively('fences', async () => {
      const others = await regionsOfOthers(task);
      if (others.length) await Location.startGeofencingAsync(systemTask(task), others);
      // Not `stopGeofencingAsync`, which fails once the user has taken the permission back.
      else if (await TaskManager.isTaskRegisteredAsync(systemTask(task)))
        await TaskManager.unregisterTaskAsync(systemTask(task));
    }),
  watched: async (task) => (dropped.has(task) ? [] : fencesOf(task)),
};

const fencesOf = async (task: string): Promise<Fence[]> =>
  (await regionsBeside(task)).filter(isOf(task)).map((region) => fenceOf(task, region));

const regionOf = (task: string, { id, latitude, longitude, radius }: Fence): Region => ({
  identifier: prefixOf(task) + id,
  latitude,
  longitude,
  radius,
});

const fenceOf = (task: string, { identifier, latitude, longitude, radius }: Region): Fence => ({
  id: identifier.slice(prefixOf(task).length),
  latitude,
  longitude,
  radius,
});

const isOf =
  (task: string) =>
  ({ identifier }: Region): boolean =>
    identifier.startsWith(prefixOf(task));

/** The task's regions; on an iPhone, those of all tasks. */
async function regionsBeside(task: string): Promise<Region[]> {
  const options = await TaskManager.getTaskOptionsAsync<{ regions: Region[] } | null>(systemTask(task));
  return options?.regions ?? [];
}

const regionsOfOthers = async (task: string): Promise<Region[]> =>
  (await regionsBeside(task)).filter((region) => !isOf(task)(region));

const CROSSINGS: Partial<Record<Location.GeofencingRegionState, Crossing['type']>> = {
  [Location.GeofencingRegionState.Inside]: 'enter',
  [Location.GeofencingRegionState.Outside]: 'exit',
};

async function report({ data, executionInfo }: TaskManager.TaskManagerTaskBody<Event | null>) {
  if (!data?.region) {
    // After an error, Android's fences are gone. An iPhone just doesn't know its position.
    if (!isIos) await drop(executionInfo.taskName);
    return;
  }
  const { identifier, state } = data.region;
  // The event's type can be wrong: an iPhone that loses its position reports an exit.
  const type = CROSSINGS[state];
  if (!type || reported.get(identifier) === type) return;
  reported.set(identifier, type);
  const task = isIos ? identifier.slice(0, identifier.indexOf('/')) : executionInfo.taskName;
  const isLate = executionInfo.appState === 'background' && getAppState() !== 'background';
  await listeners.get(task)?.({ type, fence: fenceOf(task, data.region), isLate });
}

async function drop(task: string): Promise<void> {
  dropped.add(task);
  await dropListeners.get(task)?.(await fencesOf(task));
}
