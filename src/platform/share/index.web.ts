import { del, get } from 'idb-keyval';
import { copyText } from '../clipboard';
import { blobs } from '../files/blobs';
import type { ShareFile, ShareText } from './types';

export const shareFile: ShareFile = async (path, { mimeType }) => {
  const content = await get<ArrayBuffer>(path, blobs);
  if (!content) throw new Error(`There is no file ${path}`);
  const link = document.createElement('a');
  link.download = path.slice(path.lastIndexOf('/') + 1);
  link.href = URL.createObjectURL(new Blob([content], { type: mimeType }));
  link.click();
  // The user has the file now. Somebody else may use this browser tomorrow.
  await del(path, blobs);
  // The browser reads the file after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
  return 'shared';
};

export const shareText: ShareText = async (text, { title } = {}) => {
  if (typeof navigator.share === 'function') {
    try {
      await navigator.share({ text, title });
      return 'shared';
    } catch (error) {
      if ((error as Error).name === 'AbortError') return 'dismissed';
      // Browsers share only within a few seconds of a tap. Copying may still work.
    }
  }
  await copyText(text);
  return 'copied';
};
