import type { VisitLog } from '../rules';

/** Whether the member's visits clock them on and off. They do until the member says otherwise. */
export async function isAutoClockEnabled(_userId?: string | null): Promise<boolean> {
  throw new Error('not built yet');
}

export async function setAutoClockEnabled(_userId: string, _enabled: boolean): Promise<void> {
  throw new Error('not built yet');
}

/** Puts the member's visits into their shifts. Answers how many days have changed. */
export async function applyAutoClock(
  _userId: string,
  _visits: readonly VisitLog[],
  _businessId?: string | null,
  _gate?: () => Promise<boolean>,
): Promise<number> {
  throw new Error('not built yet');
}

/** Does the same for the visits of the last days, at most every half hour. */
export async function backfillAutoClock(_now = Date.now()): Promise<number> {
  throw new Error('not built yet');
}
