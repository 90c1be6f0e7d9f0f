import type { FilePath } from '../files/types';

/** Hands a file on: by the phone's share sheet, or as the browser's download. */
export type ShareFile = (
  path: FilePath,
  options: { title: string; mimeType: string; /** Of iOS, such as "public.plain-text". */ uti?: string },
) => Promise<'shared' | 'unavailable'>;
