export interface MileageStatus {
  /** "lookup": trips use road distances, as this build can't record. */
  kind: 'off' | 'lookup' | 'on' | 'attention';
}

/** Drives are not recorded yet. */
export const readMileageStatus = async (): Promise<MileageStatus> => ({ kind: 'off' });
