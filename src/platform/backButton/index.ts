import type { BackButton } from './types';

/** On phones this works by itself. */
export const backButton: BackButton = () => () => {};
