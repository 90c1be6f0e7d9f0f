import type { Restarts } from './types';

const KEY = 'phone.onSince';

// The page plays the phone: it is on while its tab is open, also when the page is loaded again there.
const onSince = Number(sessionStorage.getItem(KEY)) || Date.now();
sessionStorage.setItem(KEY, String(onSince));

export const restarts: Restarts = { onFor: async () => Date.now() - onSince };
