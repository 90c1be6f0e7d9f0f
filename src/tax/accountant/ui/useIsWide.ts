import { useWindowDimensions } from 'react-native';

const TWO_COLUMNS = 900;

/** Whether the page has room for two columns. */
export const useIsWide = (): boolean => useWindowDimensions().width >= TWO_COLUMNS;
