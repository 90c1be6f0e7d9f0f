import { useWindowDimensions } from 'react-native';

const TWO_COLUMNS = 900;

export const useIsWide = (): boolean => useWindowDimensions().width >= TWO_COLUMNS;
