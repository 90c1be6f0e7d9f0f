export interface Permission {
  granted: boolean;
  /** If false, the user can allow it only in the phone's settings. */
  canAskAgain: boolean;
}

interface PickedPicture {
  /** An address that `files` accepts. */
  uri: string;
  /** In pixels; 0 when unknown. */
  width: number;
  height: number;
  /** In bytes. Not every source tells size and type. */
  size?: number;
  /** Such as "image/png" */
  type?: string;
}

/** The camera or the gallery. On a computer, the user chooses a file for both. */
export interface PictureSource {
  readPermission(): Promise<Permission>;
  askPermission(): Promise<Permission>;
  /** One still picture; null when the user chose none. */
  pick(options: { quality: number }): Promise<PickedPicture | null>;
}

export interface Pictures {
  camera: PictureSource;
  gallery: PictureSource;
  /**
   * The address of a photo that was taken while Android had ended the app, as it does to free memory while the camera
   * is open. Each is returned once.
   */
  takeLost(): Promise<string | null>;
  /** The addresses of at most `limit` pictures from the gallery. */
  pickSeveral(options: { quality: number; limit: number }): Promise<string[]>;
  /** Returns the address of a JPEG copy, scaled down to the maximum size. `quality` goes from 0 to 1. */
  toJpeg(
    address: string,
    options: { maxWidth?: number; maxHeight?: number; quality: number },
  ): Promise<string>;
  /** Like `toJpeg`, but keeps transparent parts. */
  toPng(address: string, box: { maxWidth?: number; maxHeight?: number }): Promise<string>;
}
