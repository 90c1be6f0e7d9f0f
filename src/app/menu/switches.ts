// What a build offers. Changed here, and nowhere else.

export const TAX_REPORT_ENABLED: boolean = true;
export const MILEAGE_ENABLED: boolean = true;
/** Records drives in the background. Only together with `MILEAGE_ENABLED`. */
export const MILEAGE_RECORDER_RUNTIME: boolean = true;
