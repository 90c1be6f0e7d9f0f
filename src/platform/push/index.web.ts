import type { Push } from './types';

/** A browser gets none. */
export const push: Push | null = null;
