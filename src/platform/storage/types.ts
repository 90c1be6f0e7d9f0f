/** Texts by key, kept on the device until they are removed. */
export interface KeyValueStore {
  get: (key: string) => Promise<string | null>;
  /** When this resolves, the text is stored, even if the app is killed at that moment. */
  set: (key: string, value: string) => Promise<void>;
  remove: (...keys: string[]) => Promise<void>;
  keys: () => Promise<string[]>;
}
