import { listenersOf } from '@/core/store';

/** For screens that show jobs whose timer may be started or stopped elsewhere. They hear the business's id. */
export const { subscribe: subscribeJobTimerWrites, notify: notifyJobTimerWrite } =
  listenersOf<[businessId: string]>();
