import { listenersOf } from '@/core/store';

/** For screens that show a shift: the automatic clock may start or end it. They hear the member's id. */
export const { subscribe: subscribeAutoClock, notify: notifyAutoClock } = listenersOf<[userId: string]>();
