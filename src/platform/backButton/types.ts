import type { LinkingOptions } from '@react-navigation/native';

/**
 * What the navigation needs so that the system's way back leads to the screen before. `pathOf` names the path of
 * a screen.
 */
export type BackButton = (
  pathOf: (route: string) => string,
) => LinkingOptions<ReactNavigation.RootParamList> | undefined;
