import type { Row } from '@/core/database';

/**
 * "book": accepted, but its first visit isn't booked. "attention": running, with a bill overdue. "sent" and
 * "draft" are offers.
 */
export type SeasonalStage = 'book' | 'attention' | 'active' | 'sent' | 'draft' | 'ended';

export type SeasonalBill = Pick<
  Row<'invoices'>,
  | 'id'
  | 'seasonal_plan_id'
  | 'invoice_number'
  | 'installment_number'
  | 'status'
  | 'total_amount'
  | 'net_amount'
  | 'fees_passed'
  | 'issue_date'
  | 'due_date'
  | 'paid_at'
  | 'processing_at'
  | 'share_token'
>;

export type SeasonalVisit = Pick<
  Row<'jobs'>,
  'id' | 'seasonal_plan_id' | 'scheduled_date' | 'status' | 'completed_at'
>;

export type SeasonalClient = Pick<
  Row<'clients'>,
  | 'id'
  | 'name'
  | 'invoice_name'
  | 'address_text'
  | 'phone'
  | 'email'
  | 'invoice_email'
  | 'lat'
  | 'lng'
  | 'preferred_day_of_week'
  | 'unit_billing'
  | 'state'
  | 'custom_tax_rate'
>;

/** The offer of a season. Its terms are in `quote_meta`. */
export type SeasonalQuote = Pick<
  Row<'invoices'>,
  | 'id'
  | 'client_id'
  | 'invoice_number'
  | 'status'
  | 'accepted_at'
  | 'created_at'
  | 'last_sent_at'
  | 'total_amount'
  | 'share_token'
  | 'invoice_note'
  | 'items'
  | 'quote_meta'
  | 'work_at'
  | 'sent_via'
  | 'email_status'
>;

/** An agreed season, which the server keeps and bills. */
export type SeasonalPlan = Pick<
  Row<'seasonal_plans'>,
  | 'id'
  | 'client_id'
  | 'origin_quote_id'
  | 'root_job_id'
  | 'service_type'
  | 'frequency'
  | 'start_date'
  | 'total_visits'
  | 'visits_completed'
  | 'visit_price_cents'
  | 'monthly_amount_cents'
  | 'season_total_cents'
  | 'total_payments'
  | 'payments_made'
  | 'amount_billed_cents'
  | 'billing_day'
  | 'next_billing_date'
  | 'billing_status'
  | 'created_at'
> & {
  /** Its first visit. */
  root?: { property: Pick<Row<'client_properties'>, 'address_text'> | null } | null;
};

/** A number of visits at one price, paid in monthly bills: an offer or a plan. */
export interface SeasonalAgreement {
  /** The plan's id, or the quote's while there is no plan. */
  key: string;
  planId: string | null;
  quoteId: string | null;
  quoteNumber: number | null;
  clientId: string;
  client: SeasonalClient | null;
  /** Where the work is, unless it is at the client's own address. */
  workAt: string | null;
  stage: SeasonalStage;
  serviceType: string;
  frequency: string;
  totalVisits: number;
  visitsCompleted: number;
  visitPriceCents: number;
  monthlyAmountCents: number;
  seasonTotalCents: number;
  totalPayments: number;
  /** Bills issued so far, paid or not. */
  paymentsMade: number;
  amountBilledCents: number;
  billingDay: number;
  startDate: string;
  endDate: string | null;
  nextBillingDate: string | null;
  billingStatus: string | null;
  quoteStatus: string | null;
  acceptedAt: string | null;
  since: string;
  endedReason: 'cancelled' | 'finished' | 'withdrawn' | null;
  notes: string | null;
  shareToken: string | null;
  /** Without the void ones. */
  bills: SeasonalBill[];
  paidBills: number;
  overdueBills: SeasonalBill[];
  visits: SeasonalVisit[];
  nextVisit: SeasonalVisit | null;
  lastVisit: SeasonalVisit | null;
  quote: SeasonalQuote | null;
  /** Null if no saved way to pay is known. */
  autoPay: AutoPayState | null;
}

/** A client's saved card or bank account. */
export type SeasonalPaymentMethod = Pick<
  Row<'payment_authorities'>,
  'client_id' | 'autopay_state' | 'max_amount_cents'
>;

/** "over_limit": the monthly bill is above the client's AutoPay limit. */
export type AutoPayState = 'on' | 'paused' | 'over_limit';

/** The figures of a season or its offer from which the contract is written. */
export type ContractPlanSeed = Pick<
  Row<'seasonal_plans'>,
  | 'id'
  | 'origin_quote_id'
  | 'service_type'
  | 'frequency'
  | 'start_date'
  | 'total_payments'
  | 'total_visits'
  | 'monthly_amount_cents'
  | 'season_total_cents'
  | 'billing_day'
  | 'next_billing_date'
  | 'payments_made'
>;
