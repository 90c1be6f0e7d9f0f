import type { FilePath } from '../files/types';

/** Opens the phone's share sheet for a file; a browser downloads it. */
export type ShareFile = (
  path: FilePath,
  options: { title: string; mimeType: string; /** Of iOS, such as "public.plain-text". */ uti?: string },
) => Promise<'shared' | 'unavailable'>;

/**
 * Offers a text in the share sheet. A browser without one copies it to the clipboard, and the user needs to
 * be told so. Android doesn't say when its sheet was dismissed. Throws if the text can be neither shared nor copied.
 */
export type ShareText = (
  text: string,
  options?: { title?: string },
) => Promise<'shared' | 'dismissed' | 'copied'>;
