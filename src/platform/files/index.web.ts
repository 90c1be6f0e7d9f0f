import { del, get, keys, promisifyRequest, set } from 'idb-keyval';
import { blobs } from './blobs';
import type { Files } from './types';

export const files: Files = {
  async list(folder) {
    const start = `${folder}/`;
    const paths = await keys<string>(blobs);
    const names = paths.flatMap((path) => (path.startsWith(start) ? path.slice(start.length) : []));
    return names.filter((name) => !name.includes('/'));
  },
  async size(path) {
    const inFolder = IDBKeyRange.bound(`${path}/`, `${path}/\uffff`);
    const found = await blobs('readonly', (store) =>
      Promise.all([path, inFolder].map((which) => promisifyRequest<Blob[]>(store.getAll(which)))),
    );
    return found.flat().reduce((sum, blob) => sum + blob.size, 0);
  },
  async read(path) {
    const blob = await get<Blob>(path, blobs);
    if (!blob) throw new Error(`There is no file ${path}`);
    return blob.text();
  },
  write: async (path, text) => set(path, new Blob([text]), blobs),
  remove: async (path) => del(path, blobs),
};
