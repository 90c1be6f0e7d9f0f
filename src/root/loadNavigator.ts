import { Navigator } from './Navigator';

/** On phones, all code is there from the start. */
export const loadNavigator = async () => Navigator;
