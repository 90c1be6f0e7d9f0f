import { listenersOf } from '@/core/store';

/** Reports that the automatic clock has changed a shift, so that screens reload it. Listeners get the member's id. */
export const { subscribe: subscribeAutoClock, notify: notifyAutoClock } = listenersOf<[userId: string]>();
