/** "1" once mileage was switched on on this phone, with or without recording */
export const MILEAGE_ON_KEY = 'MILEAGE_TURNED_ON_V1';

/** What the owner is asked while mileage is switched on. */
export interface EnableDialogs {
  /** Whether the owner accepts that the phone is located in the background, by the job timer too if that is to be on. */
  disclosure: (options: { withAutoTimer: boolean }) => Promise<boolean>;
  /** Whether the owner wants to open the system settings, to let the app run without limits. */
  batteryPrompt: () => Promise<boolean>;
}

export type AutoTimerOutcome =
  | 'already_on'
  | 'left_off'
  | 'unavailable'
  | 'unsafe_binary'
  | 'turned_on'
  | 'failed';

export type MileageEnableResult =
  | { kind: 'on'; autoTimer: AutoTimerOutcome }
  /** On, but without recording. */
  | { kind: 'lookup_only' }
  /** Recording waits until the owner allows the location all the time. */
  | { kind: 'needs_settings'; permission: 'denied' | 'foreground_only' | 'unknown' }
  | { kind: 'not_eligible' }
  | { kind: 'declined' }
  | { kind: 'failed' };

/** Switches mileage on for the owner of a business. Never throws. */
export async function enableMileage(_dialogs: EnableDialogs): Promise<MileageEnableResult> {
  throw new Error('not built yet');
}

/** Finishes a switch-on once the owner has been in the system settings. Never throws. */
export async function resumeMileageEnable(_dialogs: EnableDialogs): Promise<MileageEnableResult> {
  throw new Error('not built yet');
}
