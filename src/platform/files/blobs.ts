import { openStore } from '../storage/openStore';

/** The browser's files: each path has its bytes, as Safari stores no `Blob` in a private window. */
export const blobs = openStore('tavrel-files', 'files');
