import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';

/** A business's name as a part of a file name that all systems accept. */
export const asFileName = (name: string): string => name.replace(/[^a-z0-9]/gi, '_');

/** Throws if the file can't be written. The mark at the start tells spreadsheets that the text is UTF-8. */
export async function shareCsv(name: string, text: string, title = name): ReturnType<typeof shareFile> {
  const path = `documents/${name}` as const;
  await files.write(path, `\uFEFF${text}`);
  return shareFile(path, { title, mimeType: 'text/csv', uti: 'public.comma-separated-values-text' });
}
