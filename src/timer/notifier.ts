import { listenersOf } from '@/core/store';

/** Tells whatever shows visits that these, or the arrivals and departures behind them, have changed. */
export const { subscribe: subscribeJobTimes, notify: notifyJobTimes } = listenersOf();
