import { listenersOf } from './listeners';

/** For what shows visits: they, or the arrivals and departures behind them, have changed. */
export const { subscribe: subscribeJobTimes, notify: notifyJobTimes } = listenersOf<[]>();
