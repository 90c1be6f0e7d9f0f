import { backgroundLocation } from '../backgroundLocation';
import type { Fix } from '../backgroundLocation/types';
import { tellTask } from '../simulatedPhone/events';
import { keep, readKept } from '../simulatedPhone/kept';
import { knownPlace, watchPlace } from '../simulatedPhone/place';
import type { LocationUpdates, UpdateSettings } from './types';

const listeners = new Map<string, (fixes: Fix[]) => Promise<void>>();
/** Functions that end the updates which run in this page, by task. */
const ends = new Map<string, () => void>();

/** As on Android, a notice replaces the background permission, because it shows the user that the app is active. */
async function isAllowed({ notice }: UpdateSettings): Promise<boolean> {
  const permission = await backgroundLocation?.readPermission();
  return permission === 'granted' || (permission === 'foreground-only' && !!notice);
}

function runAnew(task: string): void {
  ends.get(task)?.();
  ends.delete(task);
  const settings = readKept('updates')[task];
  if (!settings) return;
  const stopWatching = watchPlace(() => {}); // so that `knownPlace` has an answer
  const timer = setInterval(() => {
    const fix = knownPlace();
    if (fix) tellTask(async () => ((await isAllowed(settings)) ? listeners.get(task)?.([fix]) : undefined));
  }, settings.everyMs);
  ends.set(task, () => {
    clearInterval(timer);
    stopWatching();
  });
}

/** Reports while the page is open, and continues when it is opened again. */
const inBrowser: LocationUpdates = {
  onFixes(task, listener) {
    listeners.set(task, listener);
    runAnew(task);
  },
  async start(task, settings) {
    if (!(await isAllowed(settings))) throw new Error('Location is not allowed in the background');
    keep('updates', { ...readKept('updates'), [task]: settings });
    runAnew(task);
  },
  async stop(task) {
    const { [task]: _stopped, ...others } = readKept('updates');
    keep('updates', others);
    runAnew(task);
  },
  async running(task) {
    const settings = readKept('updates')[task];
    return settings ? { hasNotice: !!settings.notice } : null;
  },
};

export const locationUpdates: LocationUpdates | null = 'geolocation' in navigator ? inBrowser : null;
