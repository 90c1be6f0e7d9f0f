import { listenersOf } from '@/core/store';

/** Reports that a timer may have been started or stopped in the background. Listeners get the business's id. */
export const { subscribe: subscribeJobTimerWrites, notify: notifyJobTimerWrite } =
  listenersOf<[businessId: string]>();
