import type { Push } from './types';

/** Browsers get no pushes. */
export const push: Push | null = null;
