import type { BackButton } from './types';

/** The browser counts the screens, which share few addresses: a reload starts the app anew. */
export const backButton: BackButton = (pathOf) => ({
  prefixes: [],
  getPathFromState: ({ routes, index = routes.length - 1 }) => pathOf(routes[index]!.name),
  getStateFromPath: () => undefined,
});
