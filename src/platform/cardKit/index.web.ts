import type { FindCardKit } from './types';

/** The processor's package must stay out of this file: it stops the web bundle. */
export const findCardKit: FindCardKit = () => null;
