import { isAvailableAsync, shareAsync } from 'expo-sharing';
import { locate } from '../files/locate';
import type { ShareFile } from './types';

export const shareFile: ShareFile = async (path, { title, mimeType, uti }) => {
  if (!(await isAvailableAsync())) return 'unavailable';
  await shareAsync(locate(path), { dialogTitle: title, mimeType, UTI: uti });
  return 'shared';
};
