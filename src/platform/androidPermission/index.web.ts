import { readKept } from '../simulatedPhone/kept';

/** The page plays an Android phone, on which the app holds them all unless a journey says otherwise. */
export const holdsAndroidPermission = async (name: string): Promise<boolean> =>
  !readKept('app').lackedPermissions?.includes(name);
