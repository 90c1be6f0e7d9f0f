import type { Headless } from './types';

/** A page runs only while it is open. */
export const headless: Headless | null = null;
