/*
 * Reads the owner's settings from the backend and turns the stored rows into the state that the
 * screen edits. `fetchSettings` gets all parts at once; `formOf`, `weekPartOf` and
 * `settingsOutsideForm` then divide the `profiles` row into the autosaved form, the week's fields
 * and the rest. These three fetch nothing, so they can also be applied to a row that is already at
 * hand. Number fields become text here and are parsed again when saved.
 */
import { QUOTE_TERMS_CLIENT_READY } from '@/invoicing/quoteTerms';
import { isValidTimeHHMM } from '@/core/businessDay';
import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import type { Row } from '@/core/database';
import { hasOnlinePaymentsColumn, isOwner, onlinePaymentsOffIn } from '@/core/identity';
import { dataAndCountOf, dataOf } from '@/core/net';
import { fetchSignedInUser } from '@/core/session';
import { getCachedMessageTemplates } from '@/messaging/templates/store';
import { normalizeValidDays } from '@/invoicing/quotes/quoteValidity';
import { AUTOPAY_LIMIT } from '../../../supabase/functions/_shared/billing/autopayLimit';
import { isRelayAddress } from '../../../supabase/functions/_shared/emailAddress';
import { isAccountDefault } from '../../../supabase/functions/_shared/invoices/sendChannels';
import {
  hasUsableInstructions,
  parsePaymentInstructions,
} from '../../../supabase/functions/_shared/invoices/instructions';
import { REMINDER_DAYS } from '../../../supabase/functions/_shared/invoices/reminderDays';
import { normalizeMessageTemplates } from '../../../supabase/functions/_shared/templates/templateTypes';
import type { ProfileForm, SettingsState, WeekForm } from '../types';

type Profile = Row<'profiles'>;

const READ_MS = 15_000;

export async function fetchSettings(businessId: string) {
  const client = getClient();
  // The reads run side by side, and one failure fails the whole load, so a form is never built
  // from half the data. `countClients` is the exception: it turns its own failure into null.
  const [user, row, services, week, clientCount] = await Promise.all([
    fetchSignedInUser(),
    fetchBusiness(businessId, READ_MS),
    dataOf(client.from('user_services').select('*').eq('user_id', businessId).order('service_name'), READ_MS),
    fetchStoredWeek(businessId),
    countClients(businessId),
  ]);
  // A relay address counts as no address. Otherwise the form would offer it as the owner's e-mail,
  // and `editedColumns` would store it for an owner who has none stored.
  const email = user.email && !isRelayAddress(user.email) ? user.email : '';
  return { email, row, services, week, clientCount };
}

/**
 * Also exported by itself, so the week can be read again without the rest. The rows come in
 * weekday order.
 */
export const fetchStoredWeek = (businessId: string) =>
  dataOf(
    getClient().from('user_schedules').select('*').eq('user_id', businessId).order('day_of_week'),
    READ_MS,
  );

/** Null when the count fails, as only a hint depends on it. */
async function countClients(businessId: string): Promise<number | null> {
  // `head: true` asks for the count without any rows. "Not true" also includes clients whose
  // `archived` is null, which a test for false would leave out.
  const clients = getClient()
    .from('clients')
    .select('id', { count: 'exact', head: true })
    .eq('user_id', businessId)
    .not('archived', 'is', true);
  // The second handler catches the failure here, before it can reach the `Promise.all` in
  // `fetchSettings`.
  return dataAndCountOf(clients, READ_MS).then(
    ({ count }) => count,
    () => null,
  );
}

/**
 * `??` replaces only null and undefined, so a stored 0 stays "0". A missing daily goal becomes
 * "500", and a missing tax rate an empty text.
 */
const typed = (value: number | null | undefined, usual = ''): string => String(value ?? usual);

/** The form for a stored row; an empty row gives the defaults. `email` is the owner's sign-in address. */
export const formOf = (row: Partial<Profile>, email = ''): ProfileForm => ({
  full_name: row.full_name ?? '',
  phone: row.phone ?? '',
  email: row.email || email,
  business_name: row.business_name ?? '',
  business_abn: row.business_abn ?? '',
  logo_url: row.logo_url ?? null,
  home_address: row.home_address ?? '',
  home_lat: row.home_lat ?? null,
  home_lng: row.home_lng ?? null,
  country: row.country || 'AU',
  daily_goal: typed(row.daily_goal, '500'),
  bank_name: row.bank_name ?? '',
  bank_bsb: row.bank_bsb ?? '',
  bank_account: row.bank_account ?? '',
  pay_id: row.pay_id ?? '',
  show_bank_on_invoices: row.show_bank_on_invoices ?? false,
  payment_instructions: parsePaymentInstructions(row.payment_instructions),
  stripe_onboarded: row.stripe_onboarded ?? false,
  stripe_platform: row.stripe_platform ?? null,
  default_autopay_limit: typed(row.default_autopay_limit, String(AUTOPAY_LIMIT.usual)),
  default_pass_fees: row.default_pass_fees ?? true,
  referral_fee_credits: row.referral_fee_credits ?? 0,
  is_gst_registered: row.is_gst_registered ?? false,
  custom_tax_rate: typed(row.custom_tax_rate),
  secondary_tax_label: row.secondary_tax_label ?? '',
  secondary_tax_rate: typed(row.secondary_tax_rate),
  gst_accounting_basis: row.gst_accounting_basis ?? 'cash',
  bas_cycle: row.bas_cycle ?? 'quarterly',
  optimize_direction: row.optimize_direction ?? 'farthest',
  auto_clustering_enabled: row.auto_clustering_enabled ?? true,
  default_helper_id: row.default_helper_id ?? null,
  reminder_enabled: row.reminder_enabled ?? true,
  reminder_cadence: row.reminder_cadence ?? 'standard',
  reminder_schedule_days: reminderDaysIn(row.reminder_schedule_days),
  reminder_operator_notify_day: row.reminder_operator_notify_day ?? 14,
  push_enabled: row.push_enabled ?? true,
  notify_updates: row.notify_updates ?? true,
  notify_payment_reminders: row.notify_payment_reminders ?? true,
  notify_crew_alerts: row.notify_crew_alerts ?? true,
  sms_copy_to_clipboard: row.sms_copy_to_clipboard ?? false,
});

function reminderDaysIn(stored?: Profile['reminder_schedule_days']): number[] {
  // Null, a value that isn't a list and an empty list all give the usual days. This returns the
  // shared `REMINDER_DAYS` itself, so callers must copy it before changing it.
  if (!Array.isArray(stored) || !stored.length) return REMINDER_DAYS;
  // The column may hold anything, so only numbers pass: ['7', 14] gives [14]. If none is left, the
  // form holds an empty list, which `heldColumns` replaces with the usual days on saving.
  return stored.filter((day) => typeof day === 'number');
}

/** The fields of the week's form that `profiles` stores. */
export const weekPartOf = (
  row: Profile,
  held: WeekForm,
): Pick<WeekForm, 'startTime' | 'briefingEnabled' | 'briefingTime'> => ({
  startTime: isValidTimeHHMM(row.default_start_time) ? row.default_start_time : held.startTime,
  briefingEnabled: row.briefing_enabled,
  briefingTime: row.briefing_time || '06:00',
});

/** The settings outside the autosaved form. Most are hidden if the backend doesn't have their column yet. */
export function settingsOutsideForm(row: Profile) {
  const isBusinessOwner = isOwner();
  // Both columns and the switch are needed, as the text and the signature setting are shown
  // together. Without one of them `quoteTerms` is null.
  const hasTerms =
    QUOTE_TERMS_CLIENT_READY && 'default_quote_terms' in row && 'quote_require_signature' in row;
  const delivery = row.default_invoice_delivery;
  // Null and undefined differ here. For `invoiceDelivery`, undefined means that the row has no
  // such column, and null that the column holds no accepted default. For `cardSwap` and
  // `onlinePayments`, null means that the setting doesn't apply, for instance because the member
  // isn't the owner. `onlinePayments` also turns the stored "off" into an "on". Members other than
  // the owner get the cached templates and can't edit them.
  return {
    row,
    howToPayUsable: hasUsableInstructions(row.payment_instructions),
    cardSwap:
      isBusinessOwner && row.country === 'AU' && 'card_payments_disabled' in row
        ? row.card_payments_disabled
        : null,
    onlinePayments: isBusinessOwner && hasOnlinePaymentsColumn(row) ? !onlinePaymentsOffIn(row) : null,
    templates: isBusinessOwner
      ? normalizeMessageTemplates(row.message_templates)
      : getCachedMessageTemplates(),
    templatesReady: 'message_templates' in row,
    canEditTemplates: isBusinessOwner,
    quoteTerms: hasTerms
      ? { text: row.default_quote_terms ?? '', requireSignature: row.quote_require_signature }
      : null,
    quoteValidDays:
      'default_quote_valid_days' in row ? normalizeValidDays(row.default_quote_valid_days) : undefined,
    invoiceDelivery:
      'default_invoice_delivery' in row ? (isAccountDefault(delivery) ? delivery : null) : undefined,
  } satisfies Partial<SettingsState>;
}
