import { createStore } from 'idb-keyval';

/** The browser's files: each path has its Blob. */
export const blobs = createStore('tavrel-files', 'files');
