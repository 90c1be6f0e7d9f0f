export interface Permission {
  granted: boolean;
  /** Else only the phone's settings help. */
  canAskAgain: boolean;
}

/** Where a picture comes from. A browser names no difference: its user picks a file, or a phone's camera. */
export interface PictureSource {
  readPermission(): Promise<Permission>;
  askPermission(): Promise<Permission>;
  /** The address of one still picture, as `files` takes it; null when the user left without. */
  pick(options: { quality: number }): Promise<string | null>;
}

export interface Pictures {
  camera: PictureSource;
  gallery: PictureSource;
  /** The addresses of at most so many pictures of the gallery, in the order of their choice. */
  pickSeveral(options: { quality: number; limit: number }): Promise<string[]>;
  /** The address of a copy as JPEG, made smaller when it is wider than that. Qualities go from 0 to 1. */
  toJpeg(address: string, options: { maxWidth: number; quality: number }): Promise<string>;
}
