import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { firstRunKey, saveFirstRunValue } from '@/app/firstRun/firstRun';
import { storage } from '@/platform/storage';
import { MILEAGE_ON_KEY, RECORDER_OPT_IN_KEY } from '@/utils/mileage/recorderKeys';
import { MILEAGE_OFFER_PART, type MileageOfferState, offerOf, parseOffer } from './offerRules';

const RECORD_MS = 8000;

/** What the offer asks of the phone and the backend */
export interface OfferDeps {
  getItem: (key: string) => Promise<string | null>;
  save: (userId: string, value: string) => Promise<void>;
  /** Whether the business has begun its log, on any phone. Throws if the backend can't be asked. */
  hasMileageRecord: () => Promise<boolean>;
  /** Whether anybody has switched mileage on, on this phone */
  onHere: () => Promise<boolean>;
  now: () => number;
}

export const realOfferDeps: OfferDeps = {
  getItem: storage.get,
  save: (userId, value) => saveFirstRunValue(userId, MILEAGE_OFFER_PART, value),
  hasMileageRecord,
  async onHere() {
    const marks = await Promise.all([MILEAGE_ON_KEY, RECORDER_OPT_IN_KEY].map((key) => storage.get(key)));
    return marks.includes('1');
  },
  now: Date.now,
};

async function hasMileageRecord(): Promise<boolean> {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('The business is not known yet');
  const settings = await dataOf(
    getClient().from('mileage_settings').select('started_on').eq('user_id', businessId).maybeSingle(),
    RECORD_MS,
  );
  return !!settings?.started_on;
}

/** Null if the backend can't be asked. The next load tries again. */
export async function loadOffer(userId: string, deps: OfferDeps): Promise<MileageOfferState | null> {
  if (await deps.onHere().catch(() => false)) return offerOf('off');
  const stored = await deps.getItem(firstRunKey(userId, MILEAGE_OFFER_PART)).catch(() => null);
  const known = parseOffer(stored);
  if (known) return known;
  try {
    const offer = offerOf((await deps.hasMileageRecord()) ? 'off' : 'on');
    // If saving fails, the next load asks the backend again.
    deps.save(userId, JSON.stringify(offer)).catch(() => {});
    return offer;
  } catch {
    return null;
  }
}
