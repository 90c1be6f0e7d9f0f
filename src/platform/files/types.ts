/** `documents` stays; the system may empty `cache` when space runs out. */
export type FilePath = `${'documents' | 'cache'}/${string}`;

export interface Files {
  /** The names of the files in a folder; none when there is no such folder. */
  list(folder: FilePath): Promise<string[]>;
  /** In bytes; 0 when there is no such file. */
  size(path: FilePath): Promise<number>;
  read(path: FilePath): Promise<string>;
  /** Replaces what was there, and makes missing folders. */
  write(path: FilePath, text: string): Promise<void>;
  /** A missing file is no failure. */
  remove(path: FilePath): Promise<void>;
}
