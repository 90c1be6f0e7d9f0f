/** Where the device keeps whether a new owner is still offered the mileage log: see `@/onboarding/firstRun`. */
export const MILEAGE_OFFER_PART = 'mileageOffer';

/** Mileage can't be switched on from the home screen yet, so it is offered to nobody. */
export const useMileageOffer = (_userId?: string | null, _country?: string | null) => ({
  visible: false,
  dismiss: (): void => {},
  done: (): void => {},
});
