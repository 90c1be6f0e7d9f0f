import { getClient } from '@/core/backend/state';
import { withTimeout } from '@/core/net';
import { storage } from '@/platform/storage';
import { PLACEMENT_WEIGHTS } from '../../supabase/functions/_shared/placementWeights';

// How a place for a job is scored. The server can change the weights, so call `getCachedWeights` each time.

export type PlacementWeights = Readonly<typeof PLACEMENT_WEIGHTS>;

const KEY = 'orvane_weights_v1';

let inForce: PlacementWeights = PLACEMENT_WEIGHTS;

export const getCachedWeights = (): PlacementWeights => inForce;

const isComplete = (value: unknown): value is PlacementWeights =>
  Object.keys(PLACEMENT_WEIGHTS).every(
    (name) => typeof (value as Record<string, unknown> | null)?.[name] === 'number',
  );

/** Uses the weights that this phone stored last, then the server's. */
export async function fetchAndCacheWeights(): Promise<void> {
  try {
    const kept = parsed(await storage.get(KEY));
    if (isComplete(kept)) inForce = kept;

    const call = getClient().functions.invoke<unknown>('orvane-weights', { body: {} });
    const { data, error } = await withTimeout(call, 15_000);
    if (error) {
      console.warn('[orvaneWeights] Server fetch failed:', error.message);
      return;
    }
    const { w } = ((typeof data === 'string' ? JSON.parse(data) : data) ?? {}) as { w?: unknown };
    if (!isComplete(w)) return;
    inForce = w;
    await storage.set(KEY, JSON.stringify(w));
  } catch (failure) {
    console.warn('[orvaneWeights] Init failed:', failure instanceof Error ? failure.message : failure);
  }
}

function parsed(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}
