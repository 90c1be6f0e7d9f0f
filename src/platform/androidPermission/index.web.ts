/** A browser knows none of Android's permissions, and so needs none. */
export const holdsAndroidPermission = async (_name: string): Promise<boolean> => true;
