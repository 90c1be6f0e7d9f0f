import { isAvailableAsync, shareAsync } from 'expo-sharing';
import { Share } from 'react-native';
import { locate } from '../files/locate';
import { openSystemSheet } from '../layers';
import type { ShareFile, ShareText } from './types';

export const shareFile: ShareFile = async (path, { title, mimeType, uti }) => {
  if (!(await isAvailableAsync())) return 'unavailable';
  await openSystemSheet(() => shareAsync(locate(path), { dialogTitle: title, mimeType, UTI: uti }));
  return 'shared';
};

export const shareText: ShareText = async (message, { title } = {}) => {
  const { action } = await openSystemSheet(() =>
    Share.share({ message, title }, { dialogTitle: title, subject: title }),
  );
  return action === Share.dismissedAction ? 'dismissed' : 'shared';
};
