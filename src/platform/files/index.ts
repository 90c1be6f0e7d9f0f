import { Directory, File } from 'expo-file-system';
import { locate } from './locate';
import type { Files } from './types';

export const files: Files = {
  async list(path) {
    const folder = new Directory(locate(path));
    if (!folder.exists) return [];
    return folder.list().flatMap((entry) => (entry instanceof File ? entry.name : []));
  },
  async size(path) {
    const file = new File(locate(path));
    return file.exists ? file.size : 0;
  },
  read: (path) => new File(locate(path)).text(),
  async write(path, text) {
    const file = new File(locate(path));
    if (!file.exists) file.create({ intermediates: true });
    await file.write(text);
  },
  async remove(path) {
    const file = new File(locate(path));
    if (file.exists) file.delete();
  },
};
