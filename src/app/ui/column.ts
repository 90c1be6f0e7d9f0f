import type { ViewStyle } from 'react-native';

/** Fills the width of a phone. In the wide window of a browser it is a column in the middle. */
const column = (maxWidth: number) =>
  ({ width: '100%', maxWidth, alignSelf: 'center' }) as const satisfies ViewStyle;

export const screenColumn = column(720);
export const sheetColumn = column(640);
