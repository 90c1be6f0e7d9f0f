import type { Restarts } from './types';

const KEY = 'phone.onSince';

// The page simulates a phone that is on while the tab is open, also when the page is reloaded.
const onSince = Number(sessionStorage.getItem(KEY)) || Date.now();
sessionStorage.setItem(KEY, String(onSince));

export const restarts: Restarts = { uptimeMs: async () => Date.now() - onSince };
