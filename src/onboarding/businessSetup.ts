import { renewSession } from '@/app/sessionData';
import { chosenCountry } from '@/auth/chosenCountry';
import { planSignUp } from '@/auth/plannedSignUp';
import { signOutByHand } from '@/auth/signOut';
import { getClient, getRegion } from '@/core/backend/state';
import { getCachedUserId, setCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { dataOf, pause, withSecondTry, withTimeout } from '@/core/net';
import { fetchSignedInUser, withAuthRetry } from '@/core/session';
import { buildSettings } from '@/core/buildSettings';
import { startLanguageSync, stopLanguageSync } from '@/i18n/language';
import { getDeviceTimezone } from '@/i18n/locale';
import { MILEAGE_OFFER_PART } from '@/mileage/offer/offerRules';
import { storage } from '@/platform/storage';
import { deleteOwnAccount } from '@/settings/deletion/deletionData';
import { isMileageCountry } from '@/utils/mileage/country';
import { BANK_OFFER_PART } from '@/run/home/guide/bankOffer';
import type { Country } from '../../supabase/functions/_shared/country';
import { isRelayAddress } from '../../supabase/functions/_shared/emailAddress';
import { countryForOnboardingSave, resolveOnboardingCountry } from './country';
import { firstRunKey, markOnboarded, saveFirstJobProgress, saveFirstRunValue } from '@/app/firstRun/firstRun';

const PROFILE_MS = 8000;
const FINISH_MS = 15_000;
/** The phone's storage must not hold up the setup. */
const DEVICE_MS = 2000;

const NAME_PART = 'name';
/** Added to the screen's log entries. */
export const LOG_FIELDS = { flow: 'quick_v1' };

export interface NewOwner {
  userId: string;
  email?: string;
  /** `email` is an address of Apple's, to which no client can write. */
  isEmailHidden: boolean;
  /** The business's name, as far as it is known. */
  businessName: string;
  /** The country to offer first. */
  country: Country;
  storedCountry: string | null;
}

/** Who sets up a business, and what is known of it. Null if they have one already. */
export async function loadNewOwner(): Promise<NewOwner | null> {
  const { id: userId, email, user_metadata: given } = await fetchUser();
  if (email?.endsWith('.invalid')) return sendMemberBack();
  const [business, draft] = await Promise.all([
    fetchBusiness(userId),
    withTimeout(storage.get(firstRunKey(userId, NAME_PART)), DEVICE_MS).catch(() => null),
  ]);
  if (business?.onboarding_complete) {
    logger.logEvent('onboarding_skipped_already_complete', LOG_FIELDS);
    remember(userId, business.country);
    return null;
  }
  const givenName = typeof given.business_name === 'string' ? given.business_name : '';
  const storedCountry = business?.country ?? null;
  return {
    userId,
    email,
    isEmailHidden: isRelayAddress(email ?? ''),
    businessName: draft ?? business?.business_name ?? givenName,
    // The backend's region counts only if no country is known: New Zealand has no region of its own.
    country: resolveOnboardingCountry(
      storedCountry ?? given.business_country ?? chosenCountry(),
      getRegion(),
    ),
    storedCountry,
  };
}

/**
 * For office and crew, who sign in with a made-up e-mail address. On a weak signal, the app may take a new member for
 * an owner, and open this screen. Renewing the session makes the app check who the user is, and replace the screen.
 * Throws if that takes too long.
 */
async function sendMemberBack(): Promise<never> {
  await withTimeout(renewSession(), PROFILE_MS);
  await pause(PROFILE_MS);
  throw new Error('Request timed out');
}

/**
 * Members whose account was deleted, perhaps with their employer's business, look like new owners until their session
 * expires. This call notices the deletion, and ends the session.
 */
const fetchUser = () => withAuthRetry(fetchSignedInUser);

const fetchBusiness = (userId: string) =>
  dataOf(
    getClient()
      .from('profiles')
      .select('business_name, country, onboarding_complete')
      .eq('id', userId)
      .maybeSingle(),
    PROFILE_MS,
  );

/** Lets the app know at the next start, without a network, that the business is set up. */
function remember(userId: string, country: string | null): void {
  markOnboarded(userId);
  if (getCachedUserId() !== userId) return;
  setCachedCountry(country);
  // Writes the owner's language to the new profile.
  stopLanguageSync();
  startLanguageSync();
}

/** Keeps the typed name for an owner who is interrupted. */
export const keepNameDraft = (userId: string, name: string): void =>
  void saveFirstRunValue(userId, NAME_PART, name).catch(() => {});

export type Choice = 'guide' | 'skip';

interface NewBusiness {
  userId: string;
  name: string;
  /** The address for clients, if the owner's own can't be used. */
  email?: string;
  country: Country;
  /** The stored country as the screen last read it. */
  storedCountry: string | null;
}

type Outcome =
  | { status: 'done' }
  /** The business was set up on another device. */
  | { status: 'already_done' }
  | { status: 'country_changed'; storedCountry: string | null };

/** The owner whose business this phone has sent to the backend, even if the answer was lost. */
let sentFor: string | undefined;

export async function setUpBusiness(business: NewBusiness, choice: Choice): Promise<Outcome> {
  const { userId, name, email, storedCountry } = business;
  const event = { ...LOG_FIELDS, guide: choice === 'guide', choice };
  logger.logEvent('onboarding_finish_attempt', event);

  if ((await fetchUser()).id !== userId) throw new Error('Somebody else has signed in');
  const stored = await fetchBusiness(userId);
  let country = stored?.country ?? null;
  if (!stored?.onboarding_complete) {
    try {
      country = countryForOnboardingSave(business.country, storedCountry, country);
    } catch {
      return { status: 'country_changed', storedCountry: country };
    }
    await onDevice(saveFirstJobProgress(userId, { stage: choice === 'guide' ? 'client' : 'off' }));
    sentFor = userId;
    await sendBusiness(name.trim(), email, country);
  } else if (sentFor !== userId) {
    remember(userId, country);
    return { status: 'already_done' };
  }

  remember(userId, country);
  const offers: string[] = [];
  if (country === 'US' && getRegion() === 'US') offers.push(BANK_OFFER_PART);
  if (isMileageCountry(country)) offers.push(MILEAGE_OFFER_PART);
  await Promise.all(offers.map((part) => onDevice(saveFirstRunValue(userId, part, 'on'))));
  logger.logEvent('onboarding_finish_success', event);
  return { status: 'done' };
}

/**
 * Deletes the empty account, so that its owner can sign up in another region. Accounts can't move. Returns false if the
 * business was set up on another device meanwhile.
 */
export async function deleteToJoinAgain(
  { userId, email = '' }: NewOwner,
  country: Country,
): Promise<boolean> {
  if ((await fetchUser()).id !== userId) throw new Error('Somebody else has signed in');
  const stored = await fetchBusiness(userId);
  if (stored?.onboarding_complete) {
    remember(userId, stored.country);
    return false;
  }
  await withSecondTry(() => deleteOwnAccount({ reason: 'other', details: `Joins again for ${country}` }));
  planSignUp({ email, country });
  await signOutByHand('onboarding');
  return true;
}

const sendBusiness = (name: string, email: string | undefined, country: string) =>
  dataOf(
    getClient().rpc('complete_quick_onboarding', {
      p_business_name: name,
      p_email: email,
      p_country: country,
      p_tzid: getDeviceTimezone(),
      p_platform: buildSettings.reportedPlatform,
    }),
    FINISH_MS,
  );

const onDevice = (write: Promise<void>): Promise<void> => withTimeout(write, DEVICE_MS).catch(() => {});
