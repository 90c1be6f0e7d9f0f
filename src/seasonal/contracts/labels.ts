/*
 * Turns the codes and moments of contracts into words for the screen. The tables map a code to a
 * message key and not to text, so the language is looked up when a label is shown. As they are
 * Records over a whole union, a new code doesn't compile until it has an entry. The dates all go
 * through `inWords`, which gives an empty string for what is no date, so callers can show the
 * result as it is.
 */
import type { ThemePalette } from '@/app/ui/theme';
import { timeOfDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t, type TextKey } from '@/i18n/messages';
import { parseIsoDay } from '../../../supabase/functions/_shared/contracts/days';
import type { PlanMismatch } from '../../../supabase/functions/_shared/contracts/terms';
import type { ContractChannel } from '../../../supabase/functions/_shared/contracts/wire';
import type { ContractDisplayState } from './contractRow';
import type { ContractErrorCode, ContractFailure } from './result';

const ERROR_KEYS: Record<ContractErrorCode, TextKey> = {
  offline: 'contracts.errOffline',
  unavailable: 'contracts.errUnavailable',
  not_found: 'contracts.errNotFound',
  not_sendable: 'contracts.errNotSendable',
  draft_changed: 'contracts.errDraftChanged',
  client_email_missing: 'contracts.errNoEmail',
  email_failed: 'contracts.errEmailFailed',
  terms_incomplete: 'contracts.errIncomplete',
  business_timezone_missing: 'contracts.errBusinessTimezone',
  document_missing: 'contracts.errDocumentMissing',
  plan_mismatch: 'contracts.errPlanMismatch',
  plan_unverifiable: 'contracts.errPlanUnverifiable',
  too_soon: 'contracts.errTooSoon',
  too_large: 'contracts.errPdfTooLarge',
  forbidden: 'contracts.errForbidden',
  failed: 'contracts.errFailed',
};

/** Each ends the sentence that "contracts.errPlanMismatch" begins. */
export const PLAN_MISMATCH_LABEL: Record<PlanMismatch, TextKey> = {
  unreadable: 'contracts.mismatchUnreadable',
  service: 'contracts.mismatchService',
  frequency: 'contracts.mismatchFrequency',
  start_date: 'contracts.mismatchStart',
  end_date: 'contracts.mismatchEnd',
  price: 'contracts.mismatchPrice',
  payments: 'contracts.mismatchPayments',
};

/** Why something failed, with the first point in which a contract differs from its plan. */
export function contractFailureText({ code, mismatches = [] }: ContractFailure): string {
  const [mismatch] = mismatches;
  const text = t(ERROR_KEYS[code]);
  // Without a mismatch the sentence stops at its opening words, as there is no reason to add. Of
  // `['payments', 'price']` only payments is told.
  return code === 'plan_mismatch' && mismatch ? `${text} ${t(PLAN_MISMATCH_LABEL[mismatch])}` : text;
}

export const CONTRACT_SEND_LABEL: Record<ContractChannel, TextKey> = {
  sms: 'contracts.sendSms',
  email: 'contracts.sendEmail',
  both: 'contracts.sendBoth',
  share: 'contracts.sendShare',
};

export const CONTRACT_STATE_LABEL: Record<ContractDisplayState, TextKey> = {
  draft: 'contracts.stateDraft',
  ready: 'contracts.stateReady',
  sent: 'contracts.stateSent',
  viewed: 'contracts.stateViewed',
  signed: 'contracts.stateSigned',
  withdrawn: 'contracts.stateWithdrawn',
  ended: 'contracts.stateEnded',
  client_cancelled: 'contracts.stateClientCancelled',
};

/**
 * The values are names in the palette, so a state's color follows the theme in use.
 */
export const CONTRACT_STATE_COLOR: Record<ContractDisplayState, keyof ThemePalette> = {
  draft: 'textMuted',
  ready: 'textMuted',
  sent: 'warningText',
  viewed: 'warningText',
  signed: 'successSoft',
  withdrawn: 'textMuted',
  ended: 'textMuted',
  client_cancelled: 'danger',
};

type Moment = string | null | undefined;

/**
 * `civilDateLabel` adds UTC to this: 2026-03-05 is read as midnight in UTC and written in UTC, so
 * it stays March 5 in any time zone.
 */
const DATE = { day: 'numeric', month: 'short', year: 'numeric' } as const;

/** "Mar 5, 2026", in the phone's time zone. */
export const contractDate = (moment: Moment): string => inWords(moment, 'T00:00', DATE);

/** "Mar 5, 2026, 2:30 PM", in the phone's time zone. */
export function contractDateTime(moment: Moment): string {
  const date = contractDate(moment);
  // An empty date ends here, so `timeOfDay` isn't given null or an invalid moment, and the `!`
  // holds.
  return date && `${date}, ${timeOfDay(moment!)}`;
}

/** "Mar 5, 2026", for a day that is the same wherever the phone is. */
export const civilDateLabel = (day: Moment): string => inWords(day, '', { ...DATE, timeZone: 'UTC' });

/** Empty for an invalid date. */
function inWords(moment: Moment, startOfDay: string, format: Intl.DateTimeFormatOptions): string {
  // Only the first ten characters are checked as a day. This turns away 2026-02-30, which some
  // engines would roll over into March.
  if (!moment || !parseIsoDay(moment.slice(0, 10))) return '';
  // JavaScript reads a plain day as midnight in UTC, which is the day before in America.
  const date = new Date(moment.length === 10 ? moment + startOfDay : moment);
  // 2026-03-05T99:00Z has a good day but no valid time, and `format` throws a RangeError for such
  // a date.
  return Number.isNaN(date.getTime()) ? '' : new Intl.DateTimeFormat(getDateLocale(), format).format(date);
}
