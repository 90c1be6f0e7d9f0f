import type { Restarts } from './types';

const KEY = 'phone.onSince';

// The page simulates a phone that is on while the tab is open. Reloading the page doesn't restart this phone.
const onSince = Number(sessionStorage.getItem(KEY)) || Date.now();
sessionStorage.setItem(KEY, String(onSince));

export const restarts: Restarts = { uptimeMs: async () => Date.now() - onSince };
