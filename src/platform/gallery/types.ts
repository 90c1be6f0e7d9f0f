import type { FilePath } from '../files/types';

interface Gallery {
  /** Asks for the right to add pictures, not to see those that are there. */
  askPermission(): Promise<boolean>;
  add(path: FilePath): Promise<void>;
}

export type FindGallery = () => Gallery | null;
