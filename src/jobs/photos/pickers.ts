// From the phone's camera or gallery. Each answers where the picture lies, or null when there is none.

export const takeJobPhoto = async (): Promise<string | null> => null;
export const chooseJobPhoto = async (): Promise<string | null> => null;
export const launchGallery = async (): Promise<string | null> => null;
export const pickJobPhoto = async (): Promise<string | null> => null;

export async function permissionDeniedDialog(
  _canAskAgain: boolean,
  _title: string,
  _message: string,
): Promise<void> {}
