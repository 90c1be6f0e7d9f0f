import { listenersOf } from '@/core/store';

/** Reports that the automatic clock may have changed a shift. Listeners get the member's id. */
export const { subscribe: subscribeAutoClock, notify: notifyAutoClock } = listenersOf<[userId: string]>();
