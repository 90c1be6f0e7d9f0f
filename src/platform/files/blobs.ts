import { openStore } from '../storage/openStore';

/** The browser's files: each path has its Blob. */
export const blobs = openStore('tavrel-files', 'files');
