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
      Promise.all([path, inFolder].map((which) => promisifyRequest<ArrayBuffer[]>(store.getAll(which)))),
    );
    // Files of older versions are Blobs, which have no `byteLength`.
    return new Blob(found.flat()).size;
  },
  read: async (path) => (await blobOf(path)).text(),
  write: async (path, text) => keep(path, new Blob([text])),
  remove: async (path) => del(path, blobs),
  addressOf: async (path) => URL.createObjectURL(await blobOf(path)),
  // Null if the page has released the file: its address can't be fetched any more.
  sizeAt: (address) =>
    blobAt(address).then(
      ({ size }) => size,
      () => null,
    ),
  bytesAt: async (address) => new Uint8Array(await (await blobAt(address)).arrayBuffer()),
  base64At: async (address) => toBase64(await files.bytesAt(address)),
  startAt: async (address, length) =>
    new Uint8Array(await (await blobAt(address)).slice(0, length).arrayBuffer()),
  removeCopyAt: async (address) => URL.revokeObjectURL(address),
  copy: async (address, path) => keep(path, await blobAt(address)),
};

const keep = async (path: string, blob: Blob) => set(path, await blob.arrayBuffer(), blobs);

/** The number of arguments in a call is limited. */
const BYTES_AT_ONCE = 8192;

function toBase64(bytes: Uint8Array): string {
  let binary = '';
  for (let start = 0; start < bytes.length; start += BYTES_AT_ONCE) {
    // Spreading the bytes is several times slower.
    binary += Reflect.apply(String.fromCharCode, null, bytes.subarray(start, start + BYTES_AT_ONCE));
  }
  return btoa(binary);
}

async function blobOf(path: string): Promise<Blob> {
  const bytes = await get<ArrayBuffer>(path, blobs);
  if (!bytes) throw new Error(`There is no file ${path}`);
  return new Blob([bytes]);
}

async function blobAt(address: string): Promise<Blob> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`The file was answered with status ${answer.status}`);
  return answer.blob();
}
