import Storage from 'expo-sqlite/kv-store';
import type { KeyValueStore } from './types';

// Not async-storage: on Android it holds 6 MB in all, and can't read back a text above 2 MB.
export const storage: KeyValueStore = {
  get: (key) => Storage.getItem(key),
  set: (key, value) => Storage.setItem(key, value),
  // Not `multiRemove`: it takes a second connection, which makes a `set` at the same time fail.
  async remove(...keys) {
    await Promise.all(keys.map((key) => Storage.removeItem(key)));
  },
  keys: () => Storage.getAllKeys(),
};
