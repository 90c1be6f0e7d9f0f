import type { LinkingOptions } from '@react-navigation/native';

/** What the navigation needs so that the system's way back leads to the screen before. */
export type BackButton = LinkingOptions<ReactNavigation.RootParamList> | undefined;
