/** "unavailable" without a lock on the device, and in browsers. A user who cancels has "failed". */
export type OwnerCheck = 'passed' | 'failed' | 'unavailable';

/** Asks for the fingerprint, face or code that unlocks the device. */
export type CheckDeviceOwner = (texts: { prompt: string; cancel: string }) => Promise<OwnerCheck>;
