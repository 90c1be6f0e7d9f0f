import { del, get, keys, set } from 'idb-keyval';
import { blobs } from './blobs';
import type { Files } from './types';

export const files: Files = {
  async list(folder) {
    const start = `${folder}/`;
    const paths = await keys<string>(blobs);
    const names = paths.flatMap((path) => (path.startsWith(start) ? path.slice(start.length) : []));
    return names.filter((name) => !name.includes('/'));
  },
  size: async (path) => (await get<Blob>(path, blobs))?.size ?? 0,
  async read(path) {
    const blob = await get<Blob>(path, blobs);
    if (!blob) throw new Error(`There is no file ${path}`);
    return blob.text();
  },
  write: async (path, text) => set(path, new Blob([text]), blobs),
  remove: async (path) => del(path, blobs),
};
