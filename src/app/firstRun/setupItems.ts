/*
 * Turns a business profile and a client count into the list of setup steps still open, in a fixed
 * order: card payments, payouts, outstanding requirements, first client. `setupItems` tests the
 * profile step by step and adds an entry where a test holds; nothing is fetched or stored here. An
 * entry holds translated texts and an action described as data, so whoever shows the entry has to
 * carry the action out.
 */
import type { Database } from '@/core/database';
import { fromCents, amountWithCents } from '@/core/money';
import { buildSettings } from '@/core/buildSettings';
import { t, type TextKey } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import {
  getInvoicingCapability,
  hasBegunCards,
} from '../../../supabase/functions/_shared/invoices/capability';

export type BusinessProfile = Database['public']['Tables']['profiles']['Row'];

/**
 * Declared `as const` so that the type of an item's `key` is derived from this list. A new step
 * needs its key here first, or its item won't compile.
 */
export const SETUP_KEYS = [
  'connect_stripe',
  'finish_stripe',
  'enable_auto_payout',
  'stripe_requirements_due',
  'add_first_client',
] as const;

export interface SetupChecklistItem {
  key: (typeof SETUP_KEYS)[number];
  severity: 'urgent' | 'warning' | 'info';
  title: string;
  subtitle: string;
  ctaLabel: string;
  action:
    | {
        type: 'in_app';
        target: 'payments' | 'connect_stripe' | 'stripe_embedded' | 'stripe_payments' | 'add_client';
      }
    | { type: 'url'; url: string };
  dismissable: boolean;
}

/** The setup steps that are left. `clientCount` is null while it isn't known. */
export function setupItems(profile: BusinessProfile, clientCount: number | null): SetupChecklistItem[] {
  const { stripe_onboarded: isOnboarded, stripe_pending_balance_cents: pendingCents } = profile;
  const requirements = profile.stripe_requirements_due;
  const items: SetupChecklistItem[] = [];

  // The two card steps exclude each other: a profile that hasn't begun gets the invitation, and
  // one that has begun but isn't onboarded gets the urgent reminder to finish. The two Stripe
  // steps further down need an onboarded profile, so they never appear beside 'finish_stripe'.
  if (!hasBegunCards(profile)) items.push(cardPayments(profile));
  else if (!isOnboarded) {
    items.push({
      key: 'finish_stripe',
      severity: 'urgent',
      title: t('home.setupFinishStripeTitle'),
      subtitle: t('home.setupFinishStripeSubtitle'),
      ctaLabel: t('home.setupOpenStripe'),
      action: { type: 'in_app', target: 'stripe_embedded' },
      dismissable: false,
    });
  }
  // Manual payouts alone are no reason to warn. With 0 cents pending nothing is added; from 1 cent
  // on, the item names the waiting amount.
  if (isOnboarded && profile.stripe_payout_interval === 'manual' && pendingCents > 0) {
    // Decides both the button's text and its action, which have to match: a screen in the app for
    // the US platform, the Stripe dashboard in a browser for others.
    const isUs = profile.stripe_platform === 'us';
    items.push({
      key: 'enable_auto_payout',
      severity: 'urgent',
      title: t('home.setupAutoPayoutTitle'),
      subtitle: t('home.setupAutoPayoutSubtitle', {
        symbol: getCurrencySymbol(profile.country),
        amount: amountWithCents(fromCents(pendingCents), ''),
      }),
      ctaLabel: t(isUs ? 'home.setupOpenPayouts' : 'home.setupOpenStripePayoutSettings'),
      action: isUs
        ? { type: 'in_app', target: 'stripe_payments' }
        : { type: 'url', url: `${buildSettings.stripeDashboardUrl()}/settings/payouts` },
      dismissable: false,
    });
  }
  // The array check also keeps out null or any other shape, and an empty array adds nothing.
  if (isOnboarded && Array.isArray(requirements) && requirements.length) {
    items.push({
      key: 'stripe_requirements_due',
      severity: 'warning',
      title: t('home.setupStripeReqsTitle'),
      subtitle: t('home.setupStripeReqsSubtitle', { list: shortList(requirements.map(String)) }),
      ctaLabel: t('home.setupOpenStripe'),
      action: { type: 'in_app', target: 'stripe_embedded' },
      dismissable: true,
    });
  }
  // Compared with 0 exactly, because null means the count isn't known yet and must not be taken
  // for "no clients".
  if (profile.business_name && clientCount === 0) {
    items.push({
      key: 'add_first_client',
      severity: 'info',
      title: t('home.addFirstClient'),
      subtitle: t('home.addFirstClientSub'),
      ctaLabel: t('home.addClient'),
      action: { type: 'in_app', target: 'add_client' },
      dismissable: true,
    });
  }
  return items;
}

/** Worded as optional if clients can already pay in another way. */
function cardPayments(profile: BusinessProfile): SetupChecklistItem {
  const { bank, outside } = getInvoicingCapability(profile);
  // `as const` keeps the key and the severity as literal types. As plain strings they wouldn't fit
  // `SetupChecklistItem` once spread into the results below.
  const common = { key: 'connect_stripe', severity: 'info', dismissable: true } as const;
  if (bank || outside) {
    return {
      ...common,
      title: t('firstRun.cardOptionalTitle'),
      subtitle: t('firstRun.cardOptionalBody'),
      ctaLabel: t('firstRun.cardOptionalTitle'),
      action: { type: 'in_app', target: 'connect_stripe' },
    };
  }
  return {
    ...common,
    title: t('firstRun.paymentTitle'),
    subtitle: t('firstRun.paymentBody'),
    ctaLabel: t('home.setupPaymentsCta'),
    action: { type: 'in_app', target: 'payments' },
  };
}

const MOST_LISTED = 3;

/**
 * Describes the first three codes and counts the rest. Five codes give three descriptions and a
 * suffix with `more` = 2; three codes give `more` = 0 and no suffix.
 */
function shortList(requirements: string[]): string {
  const list = requirements.slice(0, MOST_LISTED).map(describeRequirement).join(', ');
  const more = requirements.length - MOST_LISTED;
  return more > 0 ? list + t('home.setupReqsMoreSuffix', { more }) : list;
}

/** The card processor's codes for what it wants to know. */
const REQUIREMENTS = new Map<string, TextKey>([
  ['company.tax_id', 'home.setupReqBusinessTaxId'],
  ['company.directors_provided', 'home.setupReqDirectors'],
  ['company.executives_provided', 'home.setupReqExecutives'],
  ['company.owners_provided', 'home.setupReqOwners'],
  ['company.registration_number', 'home.setupReqCompanyRegNumber'],
  ['business_profile.url', 'home.setupReqBusinessWebsite'],
  ['business_profile.product_description', 'home.setupReqBusinessDescription'],
  ['business_profile.support_phone', 'home.setupReqSupportPhone'],
  ['business_profile.mcc', 'home.setupReqBusinessCategory'],
  ['individual.verification.proof_of_liveness', 'home.setupReqIdentityVerification'],
  ['representative.verification.proof_of_liveness', 'home.setupReqIdentityVerification'],
  ['representative.dob', 'home.setupReqDateOfBirth'],
  ['external_account', 'home.setupReqBankAccount'],
]);

/**
 * Tries the whole code first, then the code without a trailing date part:
 * 'representative.dob.year' isn't in the map, but 'representative.dob' is. A code that is still
 * unknown is shown as it stands.
 */
function describeRequirement(code: string): string {
  const key = REQUIREMENTS.get(code) ?? REQUIREMENTS.get(code.replace(/\.(day|month|year)$/, ''));
  return key ? t(key) : code;
}
