import { createListeners } from '@/core/store';

/** Reports that a timer may have been started or stopped automatically. Listeners get the business's id. */
export const { subscribe: subscribeJobTimerWrites, notify: notifyJobTimerWrite } =
  createListeners<[businessId: string]>();
