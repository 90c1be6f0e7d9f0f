import { listenersOf } from '@/core/store';

export interface AutoTimerStatus {
  state:
    | 'off'
    | 'checking'
    /** The app may not use the phone's location in the background. The timer was switched off. */
    | 'permission'
    /** By us, for all phones. */
    | 'paused'
    /** This build of the app would lose its fences whenever the phone is started anew. */
    | 'needs-update'
    | 'error'
    | 'ready'
    | 'location-off';
  /** How many jobs have a fence. */
  count: number;
  /** How many jobs of today and tomorrow have none, as their position isn't known. */
  missing: number;
  /** How many have none, as the phone watches no more. */
  limited: number;
  /** The clients of today's jobs among them. */
  missingNames?: readonly string[];
  limitedNames?: readonly string[];
  /** The clients of today's jobs that have none, as it would reach the business's own address. */
  nextToHomeNames?: readonly string[];
}

/** For a phone without fences. The names go too: they may be of another member's clients. */
export const NOTHING_WATCHED = {
  count: 0,
  missing: 0,
  limited: 0,
  missingNames: undefined,
  limitedNames: undefined,
  nextToHomeNames: undefined,
} satisfies Partial<AutoTimerStatus>;

const listeners = listenersOf();
let status: AutoTimerStatus = { state: 'off', count: 0, missing: 0, limited: 0 };

export const getAutoTimerStatus = (): AutoTimerStatus => status;
export const subscribeAutoTimerStatus = listeners.subscribe;

/** What the news leaves out stays. */
export function reportAutoTimer(news: Partial<AutoTimerStatus>): void {
  status = { ...status, ...news };
  listeners.notify();
}
