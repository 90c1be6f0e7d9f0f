import { delMany, get, keys, set } from 'idb-keyval';
import { openStore } from './openStore';
import type { KeyValueStore } from './types';

const store = openStore('tavrel', 'storage');

// Not local storage, which is full after 5 million characters. Without IndexedDB each call fails.
export const storage: KeyValueStore = {
  get: async (key) => (await get<string>(key, store)) ?? null,
  set: async (key, value) => set(key, value, store),
  remove: async (...removed) => delMany(removed, store),
  keys: async () => keys<string>(store),
};
