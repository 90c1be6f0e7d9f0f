import { Directory, File, FileMode, Paths } from 'expo-file-system';
import { deleteAsync, getInfoAsync, readAsStringAsync, readDirectoryAsync } from 'expo-file-system/legacy';
import { locate } from './locate';
import type { Files } from './types';

// Calls that can concern thousands of files use the package's older functions. The newer ones run on the app's own
// thread, and would freeze the screen.
export const files: Files = {
  async list(path) {
    const address = locate(path);
    return new Directory(address).exists ? readDirectoryAsync(address) : [];
  },
  async size(path) {
    const info = await getInfoAsync(locate(path));
    return info.exists ? info.size : 0;
  },
  read: (path) => new File(locate(path)).text(),
  async write(path, text) {
    const file = new File(locate(path));
    if (!file.exists) file.create({ intermediates: true });
    await file.write(text);
  },
  remove: (path) => deleteAsync(locate(path), { idempotent: true }),
  addressOf: async (path) => locate(path),
  async sizeAt(address) {
    const info = await getInfoAsync(address);
    return info.exists ? info.size : null;
  },
  bytesAt: (address) => new File(address).bytes(),
  base64At: (address) => readAsStringAsync(address, { encoding: 'base64' }),
  async startAt(address, length) {
    const handle = new File(address).open(FileMode.ReadOnly);
    try {
      return await handle.readBytes(length);
    } finally {
      handle.close();
    }
  },
  async removeCopyAt(address) {
    const file = new File(address);
    if (address.startsWith(Paths.cache.uri) && file.exists) file.delete();
  },
  async copy(address, path) {
    const copy = new File(locate(path));
    copy.parentDirectory.create({ intermediates: true, idempotent: true });
    if (/^https?:/.test(address)) await File.downloadFileAsync(address, copy, { idempotent: true });
    else await new File(address).copy(copy, { overwrite: true });
  },
};
