import { del, get } from 'idb-keyval';
import { copyText } from '../clipboard';
import { blobs } from '../files/blobs';
import type { ShareFile, ShareText } from './types';

export const shareFile: ShareFile = async (path, { mimeType }) => {
  const content = await get<Blob>(path, blobs);
  if (!content) throw new Error(`There is no file ${path}`);
  const link = document.createElement('a');
  link.download = path.slice(path.lastIndexOf('/') + 1);
  link.href = URL.createObjectURL(new Blob([await content.arrayBuffer()], { type: mimeType }));
  link.click();
  // The user has it now. This browser may be another person's tomorrow.
  await del(path, blobs);
  // The browser reads it after the click.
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
      // Refused, as a few seconds after the tap. The clipboard may still take it.
    }
  }
  await copyText(text);
  return 'copied';
};
