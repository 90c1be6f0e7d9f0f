/*
 * Turns failures of backend calls into text that a user can read, and answers yes-or-no questions
 * about particular failures for callers that handle them themselves. `humanizeDbError` takes the
 * text of the underlying cause, settles a few special cases, and then lets the first matching row
 * of `WORDINGS` pick the message key. `seasonalRejectionCopy` sends bare reason codes through the
 * same table and relies on unmatched text coming back unchanged. The checks for a missing column,
 * table or function bypass the table: they look at the error code first and at the wording second.
 * Nothing is stored between calls, but network status and guest state are read at the moment of
 * the call.
 */
import { t, type TextKey } from '@/i18n/messages';
import { NO_BACKEND_CLIENT } from './backend/state';
import { isSiteGuest } from './identity';
import { StatusTracker } from './logging/status';
import { causeOf, messageOf } from './net';

/**
 * The listed phrases must be the whole message, apart from outer spaces and one full stop, so "No
 * user" matches but a longer sentence that contains it does not. The `NO_BACKEND_CLIENT` text only
 * has to start the message; anything may follow. It is inserted as pattern source, so a character
 * with a special meaning in regular expressions would act as one here.
 */
const NOBODY_SIGNED_IN = new RegExp(
  '^\\s*(No user|No user found|No user logged in|Not authenticated|Not signed in|Not logged in' +
    `|Please log in first)\\.?\\s*$|^\\s*${NO_BACKEND_CLIENT}`,
  'i',
);

/** The first that matches counts, so the order matters: wide patterns such as "fetch" come last. */
const WORDINGS: [failure: RegExp, key: TextKey][] = [
  [/^mileage_invalid_(date|year)$/i, 'mileage.invalidReportPeriod'],
  [/^Prepaid visit records were incomplete\.$/i, 'common.dbErrPrepaidVisitRead'],
  [/hours_backend_unavailable/i, 'crewHours.errorBackendUnavailable'],
  [/hours_response_invalid/i, 'crewHours.errorResponseInvalid'],
  [/hours_draft_in_flight/i, 'crewHours.errorDraftInFlight'],
  [/hours_draft_full/i, 'crewHours.errorDraftFull'],
  [/hours_(stale_base|request_reused|already_decided)/i, 'crewHours.recordChanged'],
  [/hours_range_changed/i, 'crewHours.rangeChanged'],
  [/hours_approval_required/i, 'crewHours.recordedUntilApproval'],
  [/hours_not_allowed/i, 'common.dbErrNoPermission'],
  [/hours_invalid_(range|completion)/i, 'crewHours.invalidTime'],
  [/hours_range_too_large/i, 'common.dbErrRetryAction'],
  [/hours_request_pending/i, 'autoTime.pending'],
  [/^invoice_attention_count_unavailable$/i, 'common.dbErrServerUnreachable'],
  [/Invalid invoice creation time/i, 'common.dbErrRetryAction'],
  [/^Missing business$/i, 'common.dbErrSessionNeedsRefresh'],
  [/^Invalid booking order receipt$/i, 'quickAdd.jobOrderRecoveryUnavailable'],
  [/^Saved job is no longer on this day\. Check the job before retrying\.$/i, 'quickAdd.savedBookingMoved'],
  [/bank_feed_operation_in_progress|bank_feeds_disconnect_first/i, 'common.dbErrRetryAction'],
  [/bank_feed_split_reopen/i, 'bankFeed.splitReopen'],
  [/expense_queue_(corrupt|identity_missing|business_mismatch|full)/i, 'expenses.offlineChangeFailed'],
  [/^expense_not_updated$/, 'expenses.couldNotSaveExpense'],
  [/time_account_changed/i, 'common.dbErrSessionNeedsRefresh'],
  [/time_storage_invalid/i, 'autoTime.saveFailed'],
  [/time_not_allowed|time_visit_missing/i, 'common.dbErrNoPermission'],
  [/time_invalid_range/i, 'autoTime.invalidRange'],
  [/time_already_pending/i, 'autoTime.pending'],
  [/time_revision_conflict|time_owner_adjusted|time_request_reused/i, 'autoTime.conflict'],
  [/time_visit_identity_locked/i, 'autoTime.notApplied'],
  [/auto_clock_invalid_input/i, 'autoTime.invalidRange'],
  [/crew_clock_out_invalid_input|clock_out_shift_missing/i, 'common.dbErrRetryAction'],
  [/crew_job_(change|action)_not_allowed|recurrence_job_not_allowed/i, 'common.dbErrNoPermission'],
  [/job_payment_not_allowed/i, 'common.dbErrNoPermission'],
  [/(job|invoice)_stripe_columns_server_only|job_payment_status_server_only/i, 'invoices.statusReadOnly'],
  [/job_invoice_paid/i, 'invoices.paidMeanwhile'],
  [/invoice_payment_in_progress/i, 'invoices.paymentInProgressEdit'],
  [/^daily_size_limit$/, 'common.dbErrDailySize'],
  [/job_photo_(owner|path)_mismatch|job_invoice_business_mismatch/i, 'common.dbErrWrongAccount'],
  [/invoice_photo_limit_reached/i, 'common.dbErrPhotoLimit'],
  [/invoice_setup_required/i, 'firstRun.taxOwnerRequired'],
  [/seasonal_booking_already_saved/i, 'firstRun.seasonalAlreadySaved'],
  [/Pending booking unavailable|seasonal_booking_pending/i, 'firstRun.seasonalDraftError'],
  [/seasonal_quote_start_passed/i, 'quickAdd.seasonalStartPassed'],
  [/seasonal_quote_terms_changed|seasonal_quote_plan_changed/i, 'quickAdd.seasonalTermsChanged'],
  [/seasonal_quote_already_booked/i, 'client.seasonalAlreadyBooked'],
  [/site_visit_one_off/i, 'siteVisit.dbOneOff'],
  [/site_visit_not_billable/i, 'siteVisit.dbNotBillable'],
  [/site_visit_quote_invalid/i, 'siteVisit.dbQuoteInvalid'],
  [/site_visit_not_a_booking/i, 'siteVisit.dbNotABooking'],
  [
    /seasonal_quote_not_accepted|seasonal_quote_plan_missing|seasonal_quote_plan_unavailable|seasonal_plan_not_found/i,
    'client.quoteNeedsReview',
  ],
  [/seasonal_visit_delete_refused/i, 'seasonals.deleteRefused'],
  [/seasonal_cadence_edit_refused/i, 'seasonals.editCadenceInSeason'],
  [/seasonal_move_(invalid|stale)/i, 'quickAdd.futureVisitsUnchanged'],
  [/seasonal_plan_conflict/i, 'quickAdd.seasonalPlanConflict'],
  [/seasonal_client_archived/i, 'quickAdd.seasonalClientArchived'],
  [/seasonal_visits_mismatch/i, 'quickAdd.seasonalVisitsMismatch'],
  [/seasonal_season_too_long/i, 'quickAdd.seasonalTooLong'],
  [/seasonal_total_too_small/i, 'quickAdd.seasonalTotalTooSmall'],
  [/seasonal_first_bill_passed/i, 'quickAdd.seasonalFirstBillPassed'],
  [/seasonal_chain_incomplete/i, 'quickAdd.seasonalChainIncomplete'],
  [/seasonal_start_time_(invalid|required)/i, 'quickAdd.seasonalInvalidTerms'],
  [/seasonal_terms_invalid/i, 'quickAdd.seasonalInvalidTerms'],
  [/seasonal_client_not_found/i, 'common.dbErrClientNotAvailable'],
  [/Security Violation|does not belong to/i, 'common.dbErrClientNotAvailable'],
  [/that client is not on this account/i, 'common.dbErrClientNotOnAccount'],
  [/Property mismatch/i, 'common.dbErrLocationNotOnClient'],
  [/helper_id cannot be the owner/i, 'common.dbErrCannotAddSelfHelper'],
  [/is not an active member/i, 'common.dbErrWorkerNotActive'],
  [/Job not found/i, 'common.dbErrJobNotFound'],
  [/not an undoable prepaid visit/i, 'common.dbErrVisitNotUndoable'],
  [/Prepaid credit history conflicts/i, 'common.dbErrPrepaidCreditConflict'],
  [/referred_by cannot be changed once set/i, 'common.dbErrReferralPartnerSet'],
  [/Not authenticated|business_id required/i, 'common.dbErrSessionNeedsRefresh'],
  [/Access denied|Admin access required|permission denied|row-level security/i, 'common.dbErrNoPermission'],
  [/Job list and completion times do not match/i, 'common.dbErrRetryAction'],
  [NOBODY_SIGNED_IN, 'common.dbErrSessionNeedsRefresh'],
  [
    /^\s*(No (authorization|onboarding) URL returned\.?|No URL returned\.?|Invalid response from server|Could not fetch data|Could not get public URL)\s*$/i,
    'common.dbErrServerUnreachable',
  ],
  [/^\s*No image selected\s*$/i, 'common.dbErrImageUnreadable'],
  [/^\s*(Unauthorized|Missing Authorization header)\s*$/i, 'common.dbErrSessionNeedsRefresh'],
  [
    /^\s*(Server misconfigured|Database error|Failed to generate setup link)\s*$/i,
    'invoices.chargeErrServer',
  ],
  [
    /^\s*(Missing invoiceId|Missing csvText|Client ID is required|Invalid JSON body|Missing job ID)\s*$/i,
    'common.dbErrIncompleteRecord',
  ],
  [/^\s*Online payments are turned off for this business/i, 'invoices.chargeErrOnlineOff'],
  [/^\s*Couldn't confirm online payments are on for this business/i, 'invoices.chargeErrServer'],
  [/^\s*Invoice not found\s*$/i, 'invoices.chargeErrInvoiceNotFound'],
  [/^\s*Client not found\s*$/i, 'invoices.chargeErrClientMissing'],
  [
    /(Stripe Connect not fully onboarded|Merchant is not onboarded to Stripe)/i,
    'invoices.chargeErrStripeNotOnboarded',
  ],
  [/A payment for this invoice is already (processing|settling)/i, 'invoices.chargeErrAlreadySettling'],
  [/Transfer amount too low/i, 'invoices.chargeErrNetTooLow'],
  [/Quotes cannot take payment/i, 'quotes.cannotTakePayment'],
  [/That is a quote, not an invoice/i, 'quotes.cannotMarkPaid'],
  [/predates in-person payments/i, 'invoices.predatesInPersonPayments'],
  [/A setup link was sent recently/i, 'client.setupLinkSentRecently'],
  [/File too large — export a shorter date range/i, 'invoices.reconcileFileTooLarge'],
  [/Reconcile is not enabled for this account/i, 'invoices.reconcileNotEnabled'],
  [/doesn't look like a bank statement CSV/i, 'invoices.reconcileNotAStatement'],
  [/duplicate key|already exists/i, 'common.dbErrAlreadyExists'],
  [/violates foreign key|violates check constraint|violates not-null/i, 'common.dbErrIncompleteRecord'],
  [/JWT|jwt expired|invalid claim/i, 'common.dbErrSessionExpired'],
  // How phones and browsers word a missing network.
  [/network|fetch|timed? ?out|aborted|load failed|internet connection/i, 'common.dbErrNoConnection'],
];

/** Whether a clock-in was refused because the phone's date is in the future. */
export const isPhoneDateAheadError = (failure: unknown): boolean =>
  messageOf(failure) === 'hours_phone_date_ahead';

/** Puts a failure into words for the user. A text that matches no pattern is returned as it is. */
export function humanizeDbError(failure: unknown, fallback = t('common.dbErrFallbackGeneric')): string {
  // Text and code are both read from the cause, so a wrapper's own message doesn't decide the
  // wording. The default `fallback` is looked up anew on each call that omits it.
  const cause = causeOf(failure);
  // Empty when the cause is neither a string nor an object with a string `message`; the caller's
  // fallback is then used. `Object(cause)` below turns null and undefined into an empty object, so
  // reading `code` can't throw.
  const text = textOf(cause);
  // The row is gone, or isn't the user's: the backend's words for that are for developers.
  if (!text || Object(cause).code === 'PGRST116') return fallback;
  // An expired session can't be refreshed offline. Reopening the app would only lose what the user has typed.
  if (text.includes('no session token') && StatusTracker.getStatus('network') === 'offline')
    return t('common.dbErrNoConnection');
  // "Could not fetch data" shows why order counts: its own anchored row gives
  // `common.dbErrServerUnreachable`, though the last row, which looks for "fetch" anywhere, would
  // match too. "Failed to fetch" has no row of its own and falls through to that last one,
  // `common.dbErrNoConnection`. The patterns have no `g` flag, so `test` keeps no position between
  // calls and the shared table can be reused.
  const wording = WORDINGS.find(([pattern]) => pattern.test(text));
  // The comparison is by key and not by pattern, so it covers each row that leads to the
  // permission message, from `hours_not_allowed` to "row-level security". A new row with that key
  // is covered as well. A guest gets the caller's fallback instead.
  if (wording?.[1] === 'common.dbErrNoPermission' && isSiteGuest()) return fallback;
  // Unmatched text must be returned exactly as it came: `seasonalRejectionCopy` recognises an
  // unknown code by comparing the result with its input. Trimming or decorating the text here
  // would make raw codes appear on screen.
  return wording ? t(wording[1]) : text;
}

/**
 * Gives the text of a thrown value of whatever type, without throwing itself. An empty result
 * means that there is nothing to match against.
 */
function textOf(failure: unknown): string {
  if (typeof failure === 'string') return failure;
  // The cast only satisfies the compiler. At run time the optional chaining covers null and
  // undefined, and other values without a `message` simply yield undefined.
  const message = (failure as { message?: unknown } | null | undefined)?.message;
  // A `message` that is an object or a number counts as none, so the patterns are never run on
  // something like "[object Object]".
  return typeof message === 'string' ? message : '';
}

/** Whether a call failed because it names a column that the backend lacks. The backend may be older than the app. */
export const isMissingColumnError = (failure: unknown): boolean =>
  ['PGRST204', '42703'].includes(Object(failure).code) ||
  /column .* does not exist|could not find the '.*' column/i.test(messageOf(failure));

/** Whether a call failed because the backend lacks the table, or a function that the call needs. */
export const isMissingRelationError = (failure: unknown): boolean =>
  ['PGRST205', 'PGRST202', '42P01', '42883'].includes(Object(failure).code) ||
  /could not find the (table|function)|relation .* does not exist/i.test(messageOf(failure));

/**
 * Either code is enough on its own, and `name` is then not compared. Without such a code, the text
 * must contain `name` in its exact case as well as one of the phrases in any case. For the name
 * `send_quote`, "Could not find send_quote" counts, but "Quote not found" doesn't. The code is
 * read from the failure itself, not from its cause.
 */
export const isMissingFunctionError = (failure: unknown, name: string): boolean =>
  ['PGRST202', '42883'].includes(Object(failure).code) ||
  (textOf(failure).includes(name) && /not found|could not find|does not exist/i.test(textOf(failure)));

/** Why the server refused a seasonal booking, by its reason code. */
export function seasonalRejectionCopy(reason?: string | null): string {
  // Serves three times: for an unusable reason, as the fallback of `humanizeDbError`, and for a
  // code without wording.
  const usual = t('firstRun.seasonalRejected');
  // Only a bare code passes: the prefix, then lower-case letters and underscores up to the end.
  // Null, an empty text, a whole sentence or a code with a digit gets the usual message. Without
  // this check, a sentence could match one of the wide patterns, or be shown to the user as it
  // stands.
  if (!reason || !/^seasonal_[a-z_]+$/.test(reason)) return usual;
  // `seasonal_total_too_small` finds its row and becomes the text of
  // `quickAdd.seasonalTotalTooSmall`. A code such as `seasonal_new_rule` matches no row and comes
  // back as it went in.
  const words = humanizeDbError(reason, usual);
  // Equality means that no row matched, so the user would otherwise read the raw code. A code that
  // should have its own words needs a row in `WORDINGS`; nothing has to change here.
  return words === reason ? usual : words;
}

/**
 * A function and not a constant, so that the text is looked up when it is needed and not once
 * while the module loads.
 */
export const invoiceLockedEditMessage = (): string => t('invoiceWizard.invoiceCurrentlyProcessing');
