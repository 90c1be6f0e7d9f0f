import { createListeners } from '@/core/store';

export interface AutoTimerStatus {
  state:
    | 'off'
    | 'checking'
    /** The app may not use the phone's location in the background. The timer was switched off. */
    | 'permission'
    /** We have paused all phones' timers. */
    | 'paused'
    /** This build of the app would lose its fences whenever the phone restarts. */
    | 'needs-update'
    | 'error'
    | 'ready'
    | 'location-off';
  /** How many jobs of today and tomorrow have a fence. */
  count: number;
  /** How many jobs of today and tomorrow have no fence, as their position isn't known. */
  missing: number;
  /** How many jobs have no fence, as the phone allows no more. */
  limited: number;
  /** The clients of today's open jobs among `missing`. */
  missingNames?: readonly string[];
  limitedNames?: readonly string[];
  /** The clients of today's open jobs that have no fence, as it might reach the business's own address. */
  nextToHomeNames?: readonly string[];
}

/** The status without fences. It clears the names too: they may be another member's clients. */
export const NOTHING_WATCHED = {
  count: 0,
  missing: 0,
  limited: 0,
  missingNames: undefined,
  limitedNames: undefined,
  nextToHomeNames: undefined,
} satisfies Partial<AutoTimerStatus>;

const listeners = createListeners();
let status: AutoTimerStatus = { state: 'off', count: 0, missing: 0, limited: 0 };

export const getAutoTimerStatus = (): AutoTimerStatus => status;
export const subscribeAutoTimerStatus = listeners.subscribe;

export function changeAutoTimerStatus(news: Partial<AutoTimerStatus>): void {
  status = { ...status, ...news };
  listeners.notify();
}
