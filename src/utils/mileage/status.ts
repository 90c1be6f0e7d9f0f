export interface MileageStatus {
  /** "lookup": trips use road distances, as this build or phone can't record. */
  kind: 'off' | 'lookup' | 'on' | 'attention';
  /** What needs the owner. Only with "attention". */
  cause?: 'permission' | 'location_off' | 'auto_timer_off';
  /** Whether this phone can record drives at all. */
  canRecord: boolean;
  /** Only with "auto_timer_off": switching mileage on had once switched the job timer on. */
  autoTimerWasOnByMileage?: true;
}

/** Drives are not recorded yet. */
export const readMileageStatus = async (): Promise<MileageStatus> => ({ kind: 'off', canRecord: false });
