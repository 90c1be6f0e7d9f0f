/** `documents` stays; the system may empty `cache` when space runs out. */
export type FilePath = `${'documents' | 'cache'}/${string}`;

export interface Files {
  /** The names of a folder's files, and on phones of its subfolders too. Empty if there is no such folder. */
  list(folder: FilePath): Promise<string[]>;
  /** In bytes, of a file or a whole folder. 0 if it doesn't exist. */
  size(path: FilePath): Promise<number>;
  read(path: FilePath): Promise<string>;
  /** Replaces what was there, and makes missing folders. */
  write(path: FilePath, text: string): Promise<void>;
  /** A missing file is no failure. */
  remove(path: FilePath): Promise<void>;

  // Pickers, the camera and the gallery name files by an address.
  addressOf(path: FilePath): Promise<string>;
  /** In bytes; null when there is no such file. */
  sizeAt(address: string): Promise<number | null>;
  bytesAt(address: string): Promise<Uint8Array<ArrayBuffer>>;
  base64At(address: string): Promise<string>;
  /** The file's first bytes, which tell its type. */
  startAt(address: string, length: number): Promise<Uint8Array<ArrayBuffer>>;
  /** Removes what a picker or the camera left in the app's cache. A picture of the phone's gallery stays. */
  removeCopyAt(address: string): Promise<void>;
  /** Stores a copy of the file at an address, which can be a web address. */
  copy(address: string, path: FilePath): Promise<void>;
}
