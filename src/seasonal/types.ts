import type { Database } from '@/core/database';

type Row<Name extends keyof Database['public']['Tables']> = Database['public']['Tables'][Name]['Row'];

/**
 * "book": accepted, but its first visit isn't booked. "attention": running, with a bill overdue. "sent" and
 * "draft" are offers.
 */
export type SeasonalStage = 'book' | 'attention' | 'active' | 'sent' | 'draft' | 'ended';

type Bill = Pick<
  Row<'invoices'>,
  | 'id'
  | 'seasonal_plan_id'
  | 'invoice_number'
  | 'installment_number'
  | 'status'
  | 'total_amount'
  | 'issue_date'
  | 'due_date'
  | 'paid_at'
  | 'share_token'
>;

type Visit = Pick<Row<'jobs'>, 'id' | 'seasonal_plan_id' | 'scheduled_date' | 'status' | 'completed_at'>;

/** So many visits at one price, paid in monthly bills: first an offer, then a plan. */
export interface SeasonalAgreement {
  /** The plan's id, or the quote's while there is no plan. */
  key: string;
  planId: string | null;
  quoteId: string | null;
  quoteNumber: number | null;
  clientId: string;
  client: Partial<Row<'clients'>> | null;
  stage: SeasonalStage;
  serviceType: string;
  frequency: string;
  totalVisits: number;
  visitsCompleted: number;
  visitPriceCents: number;
  monthlyAmountCents: number;
  seasonTotalCents: number;
  totalPayments: number;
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
  bills: Bill[];
  paidBills: number;
  overdueBills: Bill[];
  visits: Visit[];
  nextVisit: Visit | null;
  lastVisit: Visit | null;
  quote: Partial<Row<'invoices'>> | null;
}

export type AutoPayState = 'on' | 'paused';

/** The figures of a running plan from which its contract is written. */
export type ContractPlanSeed = Pick<
  Row<'seasonal_plans'>,
  | 'id'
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
