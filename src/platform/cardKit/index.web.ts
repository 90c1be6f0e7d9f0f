import type { FindCardKit } from './types';

/** Don't import the processor's package here: it breaks the web bundle. */
export const findCardKit: FindCardKit = () => null;
