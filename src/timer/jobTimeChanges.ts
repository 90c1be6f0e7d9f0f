import { createListeners } from '@/core/store';

/** Reports that visits, or the arrivals and departures behind them, may have changed. */
export const { subscribe: subscribeJobTimes, notify: notifyJobTimes } = createListeners();
