import { createListeners } from '@/core/store';

/** Reports that the automatic clock may have changed a shift. Listeners get the member's id. */
export const { subscribe: subscribeAutoClock, notify: notifyAutoClock } = createListeners<[userId: string]>();
