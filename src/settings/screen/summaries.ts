/*
 * Puts the settings of a view into a few words for the list, and tells whether invoices lack a way
 * to pay. `summaryOf` first drops the views that need a loaded row, then calls the view's entry in
 * `SUMMARIES`, if it has one. The "paid" entry goes on to `summaryOfPaid`, which chooses between
 * the US ways to pay, the bank and Stripe. Nothing here changes the state.
 */
import type { ThemePreference } from '@/app/ui/theme';
import { isOwner } from '@/core/identity';
import { amountText } from '@/core/money';
import type { Language } from '@/i18n/messages';
import { t, tPlural } from '@/i18n/messages';
import { getCurrencySymbol, taxName } from '@/i18n/tax';
import { howToPaySummary } from '@/invoicing/howToPay/instructions';
import { isMileageCountry } from '@/utils/mileage/country';
import { normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import {
  getInvoicingCapability,
  transferDetails,
} from '../../../supabase/functions/_shared/invoices/capability';
import { THEME_KEYS } from '../AppearanceSetting';
import { accountDefaultLabel } from '../rows/accountDefaultLabel';
import type { ProfileForm, SettingsState } from '../types';
import type { CurrentView, SettingsView } from './views';

/** False until the settings have been loaded. */
export const isOwnBusiness = ({ row }: SettingsState): boolean => !!row && isOwner();

/** Whether the owner can offer ways to pay such as Zelle. Only in the United States. */
export const canSetHowToPay = (settings: SettingsState): boolean =>
  isOwnBusiness(settings) &&
  'payment_instructions' in settings.row! &&
  normalizeBusinessCountry(settings.profile.country) === 'US';

/** Whether invoices name no way to pay them, so that no reminder can go out. */
export function areRemindersBlocked(settings: SettingsState): boolean {
  const { row, profile, onlinePayments } = settings;
  // The form is laid over the row, so edits that aren't saved yet count too. The row may still be
  // null here, which spreads to nothing. Only an explicit false switches online payments off; an
  // unset value leaves them on.
  const edited = { ...row!, ...profile, online_payments_disabled: onlinePayments === false };
  // Before the row is loaded this gives false, so no warning rests on missing data.
  return isOwnBusiness(settings) && !getInvoicingCapability(edited).capable;
}

/**
 * What the summaries need beyond the settings state; the caller passes it in.
 */
interface Phone {
  hasCrew: boolean;
  language: Language;
  theme: ThemePreference;
}

/**
 * Drops false and empty parts, so no separator is left dangling: a false first part and "Bank
 * details not on invoices" give just the latter.
 */
const joined = (...parts: (string | false)[]): string => parts.filter(Boolean).join(' · ');

type Summary = (settings: SettingsState, phone: Phone) => string;

/**
 * These views have a summary even while the row is null. A view added here must have an entry that
 * copes with that; "timers", for example, reads the country from the form, not from the row.
 */
const KNOWN_TO_PHONE: ReadonlySet<CurrentView> = new Set(['team', 'timers', 'language', 'appearance']);

/** Whether a view has only defaults to show, as nothing could be loaded yet. */
export const hasOnlyDefaults = (view: CurrentView, { row }: SettingsState): boolean =>
  !row && !KNOWN_TO_PHONE.has(view);

/** What the list says of a view: its settings in short. */
export const summaryOf = (view: SettingsView, settings: SettingsState, phone: Phone): string | undefined =>
  hasOnlyDefaults(view, settings) ? undefined : SUMMARIES[view]?.(settings, phone);

/**
 * Views without an entry, such as "profile" and "export", get undefined through the optional call
 * in `summaryOf`. That function stands above this constant, which works because the constant is
 * read only when the function is called.
 */
const SUMMARIES: Partial<Record<SettingsView, Summary>> = {
  team: (_, { hasCrew }) => t(hasCrew ? 'settings.manageTeam' : 'settings.setUpTeam'),
  // The hours appear as they were typed, so "7,5" gives "7,5 h/day".
  hours: ({ startTime, defaultHours, useCustomSchedule }) =>
    joined(
      t('settings.valHours', { start: startTime, hours: defaultHours }),
      useCustomSchedule && t('settings.valCustomDays'),
    ),
  // Any direction other than "nearest", an unset one included, reads as finishing close to home.
  routes: ({ profile }) =>
    joined(
      t(
        profile.optimize_direction === 'nearest' ? 'settings.startCloseToHome' : 'settings.finishCloseToHome',
      ),
      t(profile.auto_clustering_enabled ? 'settings.valClusteringOn' : 'settings.valClusteringOff'),
    ),
  services: ({ services }) =>
    services.length ? tPlural('settings.valPresets', services.length) : t('settings.valNoPresets'),
  timers: ({ profile }) =>
    t(isMileageCountry(profile.country) ? 'settings.valTimers' : 'settings.valTimersNoDrives'),
  paid: (settings) => summaryOfPaid(settings),
  banktax: ({ profile }) =>
    joined(
      profile.is_gst_registered && t('settings.valTaxRegistered', { tax: taxName(profile.country) }),
      t(isBankShown(profile) ? 'settings.valBankOn' : 'settings.valBankOff'),
    ),
  // Both null and 0 days leave the second part out. The double negation turns them into the false
  // that `joined` accepts.
  invoicing: ({ invoiceDelivery, quoteValidDays }) =>
    joined(
      t('settings.valSendBy', { mode: accountDefaultLabel(invoiceDelivery) }),
      !!quoteValidDays && t('settings.valQuoteValid', { days: quoteValidDays }),
    ),
  // The briefing is named even when push is off: "Push off · Briefing 6am".
  alerts: ({ profile, briefingEnabled, briefingTime }) =>
    joined(
      t(profile.push_enabled ? 'settings.valPushOn' : 'settings.valPushOff'),
      briefingEnabled && t('settings.valBriefing', { time: briefingTime }),
    ),
  // The saved messages are named in every case, so this summary doesn't depend on the clipboard
  // switch to have a text.
  messaging: ({ profile }) =>
    joined(profile.sms_copy_to_clipboard && t('settings.notifCopyClipboardLabel'), t('phase9.savedMessages')),
  language: (_, { language }) => t(language === 'es' ? 'settings.spanish' : 'settings.english'),
  appearance: (_, { theme }) => t(THEME_KEYS[theme]),
};

/**
 * An account number counts only with its switch on, but a PayID from `transferDetails` counts by
 * itself. Both "paid" and "banktax" use this, so the two rows agree about the bank.
 */
const isBankShown = (profile: ProfileForm): boolean =>
  (profile.show_bank_on_invoices && !!profile.bank_account) || !!transferDetails(profile).payId;

function summaryOfPaid(settings: SettingsState): string {
  const { profile } = settings;
  // This case comes first because its text covers cards as well: a US owner with Stripe and Zelle
  // gets "Card · Zelle", without the AutoPay limit.
  if (canSetHowToPay(settings))
    return howToPaySummary(profile.payment_instructions, profile.stripe_onboarded);
  // The bank is named only while Stripe isn't connected. With neither, the text invites the user
  // to set up payments.
  if (!profile.stripe_onboarded)
    return t(isBankShown(profile) ? 'settings.valBankOn' : 'settings.valStripeOff');
  // The symbol follows the country of the form, so a limit of 200 reads "£200" for GB.
  const amount = amountText(profile.default_autopay_limit, getCurrencySymbol(profile.country));
  return joined(t('settings.valStripeOn'), t('settings.valAutopayLimit', { amount }));
}
