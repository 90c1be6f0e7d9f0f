import type { BackButton } from './types';

/** On phones, Back works by itself. */
export const backButton: BackButton = () => () => {};
