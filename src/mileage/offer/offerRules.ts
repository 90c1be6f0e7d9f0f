import { z } from 'zod';
import { MILEAGE_ENABLED } from '@/app/menu/switches';
import { isOwner } from '@/core/identity';
import { isMileageCountry } from '@/utils/mileage/country';

/** The `part` of `firstRunKey` for the mileage offer. */
export const MILEAGE_OFFER_PART = 'mileageOffer';

const SNOOZE_DAYS = 30;
const MAX_DISMISSALS = 2;
const DAY_MS = 24 * 60 * 60 * 1000;

const StoredOffer = z.object({
  state: z.enum(['on', 'off']),
  /** How often the owner answered the offer with "Not now" */
  dismissals: z.number().catch(0),
  /** Until then it doesn't show. */
  until: z.string().optional().catch(undefined),
});
export type MileageOfferState = z.infer<typeof StoredOffer>;

export const offerOf = (state: MileageOfferState['state']): MileageOfferState => ({ state, dismissals: 0 });

/** Null when nothing is stored. What can't be read counts as off, so that nobody is asked again and again. */
export function parseOffer(text: string | null): MileageOfferState | null {
  if (text === null) return null;
  if (text === 'on' || text === 'off') return offerOf(text);
  try {
    return StoredOffer.parse(JSON.parse(text));
  } catch {
    return offerOf('off');
  }
}

/** After "Not now". `now` is in milliseconds. */
export function afterDismiss(offer: MileageOfferState | null, now: number): MileageOfferState {
  const dismissals = (offer?.dismissals ?? 0) + 1;
  if (dismissals >= MAX_DISMISSALS) return { state: 'off', dismissals };
  return { state: 'on', dismissals, until: new Date(now + SNOOZE_DAYS * DAY_MS).toISOString() };
}

export const mileageOfferEligible = (country?: string | null): boolean =>
  MILEAGE_ENABLED && isOwner() && isMileageCountry(country);

/** Whether the offer shows now, to an owner who can have a log */
export const offerShowing = (offer: MileageOfferState | null, now: number): boolean =>
  offer?.state === 'on' && !(offer.until && Date.parse(offer.until) > now);
