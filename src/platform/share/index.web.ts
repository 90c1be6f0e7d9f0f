import { get } from 'idb-keyval';
import { blobs } from '../files/blobs';
import type { ShareFile } from './types';

export const shareFile: ShareFile = async (path, { mimeType }) => {
  const content = await get<Blob>(path, blobs);
  if (!content) throw new Error(`There is no file ${path}`);
  const link = document.createElement('a');
  link.download = path.slice(path.lastIndexOf('/') + 1);
  link.href = URL.createObjectURL(new Blob([content], { type: mimeType }));
  link.click();
  // The browser reads it after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
  return 'shared';
};
