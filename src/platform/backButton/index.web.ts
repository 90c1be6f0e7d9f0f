import type { BackButton } from './types';

/** The browser counts the screens, all at one address: a reload starts the app anew. */
export const backButton: BackButton = {
  prefixes: [],
  getPathFromState: () => '/',
  getStateFromPath: () => undefined,
};
