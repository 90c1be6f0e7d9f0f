import type { PostgrestSingleResponse } from '@supabase/supabase-js';
import { isLikelyEmail } from '@/clients/form/contactText';
import { isValidTimeHHMM, normalizeClockInput } from '@/core/businessDay';
import { getClient } from '@/core/backend/state';
import type { Update } from '@/core/database';
import { dataOf } from '@/core/net';
import type { TextKey } from '@/i18n/messages';
import { validatePaymentInstructions } from '@/invoicing/howToPay/instructions';
import { isRelayAddress } from '../../../supabase/functions/_shared/emailAddress';
import { REMINDER_DAYS } from '../../../supabase/functions/_shared/invoices/reminderDays';
import { limitToSave } from '../payments/autopayLimitText';
import { boundedNotifyDay } from '../sections/reminderFigures';
import type { FieldErrors, ProfileForm, SettingsState } from '../types';
import type { DayRow } from './schedule';

const WRITE_MS = 10_000;

type ProfileUpdate = Update<'profiles'>;

const timeOf = (typed: string): string => normalizeClockInput(typed) ?? typed.trim();
export const startTimeOf = ({ startTime }: SettingsState): string => timeOf(startTime);

/** What keeps the settings from being saved: `errors` by field, and the first `problem`. */
export function checkSettings(state: SettingsState): { errors: FieldErrors; problem?: TextKey } {
  const { profile, row } = state;
  // A stored address isn't checked: older versions of the app saved Apple's relay addresses, which are refused now.
  const isEmailStored = profile.email === (row?.email ?? '');
  const takesInstructions = !!row && 'payment_instructions' in row;
  const errors: FieldErrors = {
    business_name: profile.business_name.trim() ? undefined : 'settings.enterBusinessName',
    email: isEmailStored ? undefined : emailProblem(profile.email),
    payment_instructions: takesInstructions ? validatePaymentInstructions(profile.payment_instructions) : {},
  };
  const areTimesValid =
    isValidTimeHHMM(startTimeOf(state)) &&
    (!state.briefingEnabled || isValidTimeHHMM(timeOf(state.briefingTime)));
  const problem = areTimesValid
    ? (errors.business_name ?? errors.email ?? Object.values(errors.payment_instructions)[0])
    : 'quickAdd.manualTimeInvalid';
  return { errors, problem };
}

function emailProblem(email: string): TextKey | undefined {
  if (isRelayAddress(email)) return 'settings.hiddenEmail';
  return isLikelyEmail(email) ? undefined : 'settings.enterValidEmail';
}

/** The columns to write. `edited` has the names of the edited fields. */
export function editedColumns(state: SettingsState, edited: ReadonlySet<string>): ProfileUpdate {
  const { profile, row, briefingEnabled, briefingTime } = state;
  const columns: ProfileUpdate = {
    ...only(heldColumns(profile), (name) => edited.has(name)),
    ...dirtyTaxProfilePatch(profile, edited),
  };
  // If no e-mail address is stored, the form shows the owner's sign-in address. What the form shows must be saved.
  if (!row?.email && profile.email) columns.email = profile.email.trim();
  if (edited.has('startTime')) columns.default_start_time = startTimeOf(state);
  if (edited.has('briefingEnabled') || edited.has('briefingTime')) {
    columns.briefing_enabled = briefingEnabled;
    columns.briefing_time = briefingEnabled ? timeOf(briefingTime) : briefingTime;
  }
  return columns;
}

/** The edited ways to pay, which `isEdited` knows as "payment_instructions.zelle". */
export const editedInstructions = (form: ProfileForm, isEdited: (name: string) => boolean) =>
  only(form.payment_instructions, (method) => isEdited(`payment_instructions.${method}`));

/** The fields for whose names `isMeant` returns true. */
export const only = <Fields extends object>(fields: Fields, isMeant: (name: string) => boolean) =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => isMeant(name))) as Partial<Fields>;

/**
 * Fields that `heldColumns` leaves out. The first are written by the server or saved elsewhere, the others are tax
 * columns.
 */
type NotHeld =
  | ('country' | 'stripe_onboarded' | 'stripe_platform' | 'referral_fee_credits' | 'payment_instructions')
  | keyof ReturnType<typeof taxColumns>;

/** All fields not in `NotHeld` need a column here, or the app would say "Saved" without saving them. */
type HeldColumns = { [Field in Exclude<keyof ProfileForm, NotHeld>]: ProfileUpdate[Field] };

const heldColumns = (form: ProfileForm): HeldColumns => ({
  full_name: form.full_name,
  phone: form.phone,
  email: form.email.trim(),
  business_name: form.business_name.trim(),
  logo_url: form.logo_url,
  home_address: form.home_address,
  home_lat: form.home_lat,
  home_lng: form.home_lng,
  daily_goal: Number(form.daily_goal.replace(/\D/g, '')) || 500,
  bank_name: form.bank_name,
  bank_bsb: form.bank_bsb,
  bank_account: form.bank_account,
  pay_id: form.pay_id,
  show_bank_on_invoices: form.show_bank_on_invoices,
  default_autopay_limit: limitToSave(form.default_autopay_limit),
  default_pass_fees: form.default_pass_fees,
  optimize_direction: form.optimize_direction,
  auto_clustering_enabled: form.auto_clustering_enabled,
  default_helper_id: form.default_helper_id,
  reminder_enabled: form.reminder_enabled,
  reminder_cadence: form.reminder_cadence,
  reminder_schedule_days: form.reminder_schedule_days.length ? form.reminder_schedule_days : REMINDER_DAYS,
  reminder_operator_notify_day: boundedNotifyDay(form.reminder_operator_notify_day),
  push_enabled: form.push_enabled,
  notify_updates: form.notify_updates,
  notify_payment_reminders: form.notify_payment_reminders,
  notify_crew_alerts: form.notify_crew_alerts,
  sms_copy_to_clipboard: form.sms_copy_to_clipboard,
});

/** The tax columns of the edited fields. The others may have changed meanwhile in the tax details. */
export function dirtyTaxProfilePatch(form: ProfileForm, edited: Iterable<string>): ProfileUpdate {
  const names = new Set(edited);
  return only(taxColumns(form), (name) => names.has(name));
}

function taxColumns(form: ProfileForm) {
  const ownRate = rateOf(form.custom_tax_rate);
  return {
    business_abn: form.business_abn,
    is_gst_registered: form.is_gst_registered,
    custom_tax_rate: ownRate !== null && ownRate > 0 && ownRate <= 30 ? ownRate : null,
    secondary_tax_label: form.secondary_tax_label || null,
    secondary_tax_rate: rateOf(form.secondary_tax_rate),
    gst_accounting_basis: form.gst_accounting_basis,
    bas_cycle: form.bas_cycle,
  } satisfies ProfileUpdate;
}

/** A comma is always a decimal point: rates have no thousands, and some keypads have no point. */
function rateOf(typed: string): number | null {
  const rate = Number.parseFloat(typed.replace(',', '.'));
  return Number.isFinite(rate) ? rate : null;
}

let lastWrite: Promise<unknown> = Promise.resolve();

/**
 * Runs writes one after another. A write that timed out may still arrive, so the next one waits for it, and newer
 * values land last.
 */
async function inTurn<T>(write: () => PromiseLike<PostgrestSingleResponse<T>>): Promise<T> {
  await lastWrite;
  const answer = Promise.resolve(write());
  lastWrite = answer.catch(() => {});
  return dataOf(answer, WRITE_MS);
}

export const saveProfile = (businessId: string, columns: ProfileUpdate): Promise<unknown> =>
  inTurn(() => getClient().from('profiles').update(columns).eq('id', businessId).select('id').single());

export const saveWeek = (businessId: string, rows: DayRow[]): Promise<unknown> =>
  inTurn(() =>
    getClient()
      .from('user_schedules')
      .upsert(
        rows.map((row) => ({ ...row, user_id: businessId })),
        { onConflict: 'user_id,day_of_week' },
      ),
  );
