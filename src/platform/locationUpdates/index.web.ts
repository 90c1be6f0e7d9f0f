import type { LocationUpdates } from './types';

/** Not built yet. */
export const locationUpdates: LocationUpdates | null = null;
