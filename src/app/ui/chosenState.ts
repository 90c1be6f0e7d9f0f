import { Platform } from 'react-native';

/** For a button that is one of several choices. Phones know no "pressed"; browsers allow no "selected" on a button. */
export const chosenState = (isChosen: boolean) =>
  Platform.OS === 'web' ? { 'aria-pressed': isChosen } : { 'aria-selected': isChosen };
