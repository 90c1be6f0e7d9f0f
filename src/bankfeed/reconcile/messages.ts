/*
 * Turns the codes from the server into texts for the user, with one table for failures and one for
 * the reasons behind a proposal. The tables hold only keys, and t runs at each lookup, so a text
 * follows the language in use at that moment. They are Partial because the codes come from
 * outside: a lookup may find nothing, and the type makes each function give a fallback. A new code
 * therefore still shows a text, but a general one until it gets an entry here.
 */
import { t, type TextKey } from '@/i18n/messages';

// Texts for the codes that the functions for bank statements return.

const FAILURES: Partial<Record<string, TextKey>> = {
  reconcile_unreadable: 'invoices.reconcileUnsupportedFormat',
  reconcile_statement_unreadable: 'invoices.reconcileStatementUnreadable',
  reconcile_ai_limited: 'invoices.reconcileAiLimited',
  reconcile_ai_unavailable: 'invoices.reconcileAiUnavailable',
  reconcile_file_too_large: 'invoices.reconcileFileTooBig',
  reconcile_too_many_credits: 'invoices.reconcileTooManyCredits',
  reconcile_owner_required: 'invoices.reconcileOwnerRequired',
  reconcile_currency_mismatch: 'invoices.reconcileCurrencyMismatch',
  reconcile_invalid_date: 'invoices.reconcileInvalidDate',
  reconcile_rate_limited: 'invoices.reconcileRateLimited',
  reconcile_proposal_expired: 'invoices.reconcileProposalExpired',
  reconcile_credit_used: 'invoices.reconcileCreditUsed',
  reconcile_receipt_changed: 'invoices.reconcileReceiptChanged',
  reconcile_invoice_changed: 'invoices.reconcileInvoiceChanged',
  reconcile_payment_in_progress: 'invoices.reconcilePaymentBusy',
  reconcile_amount_mismatch: 'invoices.reconcileAmountMismatch',
  reconcile_invalid_selection: 'invoices.reconcileSelectionChanged',
  reconcile_update_required: 'invoices.reconcileUpdateRequired',
  reconcile_accept_unsupported: 'invoices.reconcileAcceptUnsupported',
  reconcile_settle_conflict: 'invoices.reconcileSettledAsExact',
  reconcile_job_changed: 'invoices.reconcileJobChanged',
  reconcile_client_changed: 'invoices.reconcileClientChanged',
  reconcile_restore_conflict: 'invoices.reconcileRestoreConflict',
  reconcile_prepaid_visits_used: 'invoices.reconcilePrepaidVisitsUsed',
};

/** For an unknown or missing code, the text says that the statement couldn't be read. */
export const reconcileMessage = (code: unknown): string =>
  t(FAILURES[String(code)] ?? 'invoices.reconcileReadFailed');

/**
 * Several notes share a text where the user needs no finer difference: short_known and
 * short_remembered read the same, and so do short_reference_conflict and reference_conflict. A
 * missing or unknown note falls back to the text for same_amount, so a note that means something
 * else needs its own entry, or the proposal is explained by the wrong reason.
 */
const NOTES: Partial<Record<string, TextKey>> = {
  reference: 'invoices.reconcileReasonReference',
  same_amount: 'invoices.reconcileSameAmount',
  known_payer: 'invoices.reconcileReasonPayer',
  combined: 'invoices.reconcileCombined',
  paid_history: 'invoices.reconcilePaidHistory',
  short_name: 'invoices.reconcileShortName',
  short_known: 'invoices.reconcileShortKnown',
  short_remembered: 'invoices.reconcileShortKnown',
  short_ai: 'invoices.reconcileShortAi',
  short_reference: 'invoices.reconcileShortReference',
  short_reference_conflict: 'invoices.reconcileReferenceConflict',
  reference_conflict: 'invoices.reconcileReferenceConflict',
  job_exact: 'invoices.reconcileMarkVisitPaid',
  job_short: 'invoices.reconcileShortName',
  income: 'invoices.reconcileRecordIncome',
};

/** Why an invoice, a visit or income is proposed for a deposit. */
export const candidateMessage = (note?: string | null): string =>
  t(NOTES[note ?? ''] ?? 'invoices.reconcileSameAmount');
