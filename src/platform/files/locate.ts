import { Paths } from 'expo-file-system';
import type { FilePath } from './types';

export function locate(path: FilePath): string {
  const [root, ...names] = path.split('/');
  return Paths.join(root === 'cache' ? Paths.cache : Paths.document, ...names);
}
