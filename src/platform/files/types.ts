/** `documents` stays; the system may empty `cache` when space runs out. */
export type FilePath = `${'documents' | 'cache'}/${string}`;

export interface Files {
  /**
   * The names of the files in a folder; none when there is no such folder. Phones name its folders too.
   */
  list(folder: FilePath): Promise<string[]>;
  /** In bytes, of a file or of all in a folder; 0 when there is no such thing. */
  size(path: FilePath): Promise<number>;
  read(path: FilePath): Promise<string>;
  /** Replaces what was there, and makes missing folders. */
  write(path: FilePath, text: string): Promise<void>;
  /** A missing file is no failure. */
  remove(path: FilePath): Promise<void>;
}
