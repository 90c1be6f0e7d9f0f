import { backgroundLocation } from '../backgroundLocation';
import type { Fix } from '../backgroundLocation/types';
import { tellTask } from '../simulatedPhone/events';
import { keep, readKept } from '../simulatedPhone/kept';
import { knownPlace, watchPlace } from '../simulatedPhone/place';
import type { LocationUpdates, UpdateSettings } from './types';

const listeners = new Map<string, (fixes: Fix[]) => Promise<void>>();
/** How to end the updates that run in this page. */
const ends = new Map<string, () => void>();

/** As on Android, a notice makes up for the missing permission: its user sees that the app is at work. */
async function isAllowed({ notice }: UpdateSettings): Promise<boolean> {
  const permission = await backgroundLocation?.readPermission();
  return permission === 'granted' || (permission === 'foreground-only' && !!notice);
}

function runAnew(task: string): void {
  ends.get(task)?.();
  ends.delete(task);
  const settings = readKept('updates')[task];
  if (!settings) return;
  const stopWatching = watchPlace(() => {}); // so that the place is known when the time comes
  const timer = setInterval(() => {
    const fix = knownPlace();
    if (fix) tellTask(async () => ((await isAllowed(settings)) ? listeners.get(task)?.([fix]) : undefined));
  }, settings.everyMs);
  ends.set(task, () => {
    clearInterval(timer);
    stopWatching();
  });
}

/** Tells while the page is open, and goes on when it is opened again. */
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
