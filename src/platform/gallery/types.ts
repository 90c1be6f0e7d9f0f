import type { FilePath } from '../files/types';

/** The phone's own collection of pictures. */
interface Gallery {
  /** Asks for the right to add pictures, not to see those that are there. */
  askPermission(): Promise<boolean>;
  add(path: FilePath): Promise<void>;
}

/** Null where there is none. */
export type FindGallery = () => Gallery | null;
