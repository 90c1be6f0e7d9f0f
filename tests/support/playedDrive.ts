import { movePhoneTo } from './browserPlace.ts';
import { vi } from 'vitest';
import { exclusively } from '@/platform/lock';
import type { MapPoint } from '@/scheduling/mapPoint';

const STEP_MS = 5000;
const METRES_PER_STEP = 70;

/** Waits until the phone's reports are handled. */
export const settle = () => exclusively('phone.events', async () => {});

/**
 * A phone that drives up and down a road while its faked clock goes on. `placeAt` returns the point after so many
 * metres. Import this before the app, which looks for `navigator.geolocation` as it loads.
 */
export function playedDrive(placeAt: (metres: number) => MapPoint) {
  let metres = 0;

  /** Puts the phone there without a drive. */
  function standAt(target: number) {
    metres = target;
    const { lat, lng } = placeAt(metres);
    movePhoneTo(lat, lng);
  }

  async function stepTo(target: number) {
    standAt(target);
    await settle();
    vi.advanceTimersByTime(STEP_MS);
    await settle();
  }

  async function driveTo(target: number) {
    while (metres !== target) {
      const left = target - metres;
      await stepTo(metres + Math.sign(left) * Math.min(Math.abs(left), METRES_PER_STEP));
    }
  }

  async function wait(minutes: number) {
    for (let ms = 0; ms < minutes * 60_000; ms += STEP_MS) await stepTo(metres);
  }

  return { standAt, driveTo, wait };
}
