// The features that a build offers.

export const TAX_REPORT_ENABLED: boolean = true;
export const MILEAGE_ENABLED: boolean = true;
/** Records drives in the background. Needs `MILEAGE_ENABLED`. */
export const MILEAGE_RECORDER_RUNTIME: boolean = true;
