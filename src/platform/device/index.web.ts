/** The page plays an Android phone where it notices drives and arrivals. */
export const isAndroid = true;

export const isBrowser = true;

/** Of the browser and its system. */
export const osVersion = (): string => navigator.userAgent;
