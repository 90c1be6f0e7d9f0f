/** Of the browser and its system. */
export const osVersion = (): string => navigator.userAgent;
