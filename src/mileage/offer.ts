/** Where the device keeps whether a new owner is still offered the mileage log: see `@/onboarding/firstRun`. */
export const MILEAGE_OFFER_PART = 'mileageOffer';
