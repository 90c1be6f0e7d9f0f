import { readKept } from '../simulatedPhone/kept';

/** The page simulates an Android phone. The app has all permissions, unless a test removes some. */
export const holdsAndroidPermission = async (name: string): Promise<boolean> =>
  !readKept('app').lackedPermissions?.includes(name);
