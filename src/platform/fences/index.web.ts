import type { Fix } from '../backgroundLocation/types';
import { keep, readKept } from '../simulatedPhone/kept';
import { tellTask } from '../simulatedPhone/events';
import { watchPlace } from '../simulatedPhone/place';
import type { Crossing, Fence, Fences } from './types';

const listeners = new Map<string, (crossing: Crossing) => Promise<void>>();
let stopWatching: (() => void) | undefined;

/** Starts watching again, which reports the present position. */
function watchAnew(): void {
  stopWatching?.();
  stopWatching = Object.values(readKept('fences')).some((fences) => fences.length)
    ? watchPlace(compare)
    : undefined;
}

function compare(place: Fix): void {
  const kept = readKept('fences');
  const crossings: { task: string; crossing: Crossing }[] = [];
  for (const [task, fences] of Object.entries(kept)) {
    for (const fence of fences) {
      const { isInside: wasInside, ...circle } = fence;
      fence.isInside = metresBetween(circle, place) <= circle.radius;
      const type = fence.isInside ? 'enter' : 'exit';
      if (fence.isInside !== wasInside) crossings.push({ task, crossing: { type, fence: circle } });
    }
  }
  if (crossings.length) keep('fences', kept);
  for (const { task, crossing } of crossings) tellTask(() => listeners.get(task)?.(crossing));
}

const METRES_PER_DEGREE = 111_320;

/** Exact enough for the few hundred metres that matter. */
function metresBetween(a: Omit<Fence, 'id' | 'radius'>, b: Omit<Fence, 'id' | 'radius'>): number {
  const east = (a.longitude - b.longitude) * Math.cos((a.latitude * Math.PI) / 180);
  return Math.hypot(a.latitude - b.latitude, east) * METRES_PER_DEGREE;
}

/** Watches while the page is open. Fences that were crossed while it was closed are reported when it opens again. */
const inBrowser: Fences = {
  limit: 100,
  awakeMs: 13_000,
  onCrossing(task, listener) {
    listeners.set(task, listener);
    watchAnew();
  },
  onDropped() {}, // a page drops none
  async watch(task, fences) {
    keep('fences', { ...readKept('fences'), [task]: [...fences] });
    watchAnew();
  },
  async stop(task) {
    const { [task]: _stopped, ...others } = readKept('fences');
    keep('fences', others);
    watchAnew();
  },
  watched: async (task) => (readKept('fences')[task] ?? []).map(({ isInside: _isInside, ...fence }) => fence),
};

export const fences: Fences | null = 'geolocation' in navigator ? inBrowser : null;
