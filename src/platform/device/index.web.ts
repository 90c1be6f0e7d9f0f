/** For drives and arrivals, the page simulates an Android phone. */
export const isAndroidOrBrowser = true;

export const isBrowser = true;

export const osVersion = (): string => navigator.userAgent;
