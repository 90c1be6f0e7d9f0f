import type { Row } from '../../local/rows.ts';
import { people } from './people.ts';

// Records as the database would return them. A test names only the columns that matter to it. Each record belongs to
// the standard business, so that a test can add it to its copy of the database as it is.

let made = 0;
const nextId = () => `00000000-0000-4000-9000-${String(++made).padStart(12, '0')}`;

const created = '2025-01-06T08:00:00+00:00';

export function aClient(fields: Partial<Row<'clients'>> = {}): Row<'clients'> {
  return {
    id: nextId(),
    user_id: people.owner.id,
    name: 'Ada Fern',
    ...empty('phone email cc_email phones address_text state lat lng notes ndis_number stripe_customer_id'),
    ...empty('invoice_name invoice_email invoice_comment invoice_delivery usual_payment_method'),
    ...empty('autopay_limit custom_tax_rate pass_fees'),
    ...empty('preferred_day_of_week service_frequency_days route_order'),
    use_whatsapp: false,
    unit_billing: false,
    gst_free: false,
    show_service_date: false,
    archived: false,
    reminders_enabled: true,
    created_at: created,
    updated_at: created,
    ...fields,
  };
}

/** A visit of Monday, 6 January 2025. */
export function aJob(fields: Partial<Row<'jobs'>> = {}): Row<'jobs'> {
  const { scheduled_date = '2025-01-06' } = fields;
  return {
    id: nextId(),
    user_id: people.owner.id,
    service_type: 'Lawn mowing',
    price: 60,
    duration_minutes: 45,
    scheduled_date,
    worked_on: scheduled_date,
    status: 'pending',
    payment_status: 'unpaid',
    has_voided_invoice: false,
    archived: false,
    ...empty('client_id property_id description notes client_instructions location_address lat lng'),
    ...empty('sort_order start_time fixed_start_time assigned_to helper_id'),
    ...empty('skip_reason decline_reason started_at completed_at edit_reason edited_at edited_by'),
    ...empty('frequency recurrence_source_id recurrence_anchor_date end_on_date end_after_visits'),
    ...empty('visit_number recurring_items agreed seasonal_plan_id'),
    ...empty(
      'done_at invoice_id drafted_work bill_to_invoice_id origin_quote_id quote_visit_id paid_at paid_taxes',
    ),
    ...empty('payment_processing_at stripe_payment_intent_id stripe_fee pass_fees_to_client quoted_gst_free'),
    ...empty('unit_line_items extra_items extras'),
    ...empty('email_status resend_message_id confirmation_sent_at'),
    created_at: created,
    updated_at: created,
    ...fields,
  };
}

/** An invoice of 60 that was sent; with `type: 'quote'` it is a quote. */
export function anInvoice(fields: Partial<Row<'invoices'>> = {}): Row<'invoices'> {
  return {
    id: nextId(),
    user_id: people.owner.id,
    type: 'invoice',
    status: 'sent',
    issue_date: '2025-01-06',
    due_date: '2025-01-13',
    total_amount: 60,
    net_amount: 60,
    gst_amount: 0,
    fees_passed: false,
    gst_free: false,
    reminders_sent_count: 0,
    ...empty('client_id seasonal_plan_id invoice_number installment_number items invoice_note service_date'),
    ...empty('share_token short_view_url client_name_snapshot client_email_snapshot pdf_storage_path'),
    ...empty('quote_meta valid_days valid_until accepted_at'),
    ...empty('stripe_fee chosen_gst_free secondary_tax_amount secondary_tax_label'),
    ...empty('sent_via email_status resend_message_id last_delivered_email last_sent_at'),
    ...empty('sent_reference last_reminded_at'),
    ...empty('stripe_pay_url stripe_autopay_url stripe_payment_intent_id replaced_payment_intent_id'),
    ...empty(
      'checkout_session_id checkout_expires_at processing_at paid_at refunded_at refund_type before_payment',
    ),
    created_at: created,
    updated_at: created,
    ...fields,
  };
}

/** What the `quote_meta` of a seasonal offer holds: ten weekly visits at 45, paid in two bills. */
export const seasonalTerms = (fields: { start_date?: string; next_billing_date?: string } = {}) => ({
  type: 'seasonal',
  service_type: 'Mowing',
  frequency: 'Weekly',
  start_date: '2026-04-06',
  total_visits: 10,
  visit_price_cents: 4500,
  billing_day: 15,
  monthly_amount_cents: 22_500,
  total_payments: 2,
  next_billing_date: '2026-04-15',
  ...fields,
});

/** A booking notice that told the client of the visit's day by e-mail. */
export const aBookingMail = (
  {
    id,
    user_id,
    client_id,
    scheduled_date,
  }: Pick<Row<'jobs'>, 'id' | 'user_id' | 'client_id' | 'scheduled_date'>,
  fields: Partial<Row<'email_queue'>> = {},
) => ({
  merchant_id: user_id,
  client_id: client_id!,
  job_id: id,
  kind: 'booking' as const,
  fingerprint: scheduled_date,
  subject: '',
  body: '',
  status: 'delivered' as const,
  sent_at: '2025-01-01T08:00:00+00:00',
  ...fields,
});

/** A season of four weekly visits, paid in one bill. */
export function aSeasonalPlan(
  fields: Partial<Row<'seasonal_plans'>> & { client_id: string },
): Row<'seasonal_plans'> {
  return {
    id: nextId(),
    user_id: people.owner.id,
    service_type: 'Lawn mowing',
    frequency: 'Weekly',
    billing_status: 'active',
    start_date: '2025-01-06',
    total_visits: 4,
    visits_completed: 0,
    total_payments: 1,
    payments_made: 0,
    billing_day: 1,
    visit_price_cents: 6000,
    monthly_amount_cents: 24000,
    season_total_cents: 24000,
    amount_billed_cents: 0,
    ...empty('origin_quote_id root_job_id tzid next_billing_date'),
    created_at: created,
    updated_at: created,
    ...fields,
  };
}

/** A draft in the app's words, whose terms are still to be written. */
export function aContract(fields: Partial<Row<'contracts'>> & { client_id: string }): Row<'contracts'> {
  const id = nextId();
  return {
    id,
    user_id: people.owner.id,
    source: 'template',
    status: 'draft',
    title: 'Service agreement: Lawn mowing',
    share_token: `contract-${id}`,
    send_count: 0,
    ...empty('seasonal_plan_id origin_quote_id terms document_path document_name'),
    ...empty('frozen_at rendered rendered_sha256 sent_at sent_via last_sent_at viewed_at'),
    ...empty('signed_at signed_zone signed_name signed_ip signed_user_agent'),
    ...empty('cooling_off_ends_at cooling_off_deadline cancellation_notice'),
    ...empty('cancelled_at cancelled_by effective_end_date'),
    created_at: created,
    updated_at: created,
    ...fields,
  };
}

/** Fuel for 66, with GST, of 6 January 2025. */
export function anExpense(fields: Partial<Row<'expenses'>> = {}): Row<'expenses'> {
  return {
    id: nextId(),
    user_id: people.owner.id,
    description: 'Mower fuel',
    amount: 66,
    date_incurred: '2025-01-06',
    category: 'fuel_equipment',
    category_source: 'user',
    source: 'manual',
    gst_included: true,
    gst_code: 'gst',
    gst_amount: 6,
    is_capital: false,
    needs_review: false,
    ...empty('vendor receipt_url email_id'),
    created_at: created,
    ...fields,
  };
}

/** Ten miles from one job to the next on 6 January 2025, by the road's length. */
export function aTrip(fields: Partial<Row<'mileage_trips'>> = {}): Row<'mileage_trips'> {
  return {
    id: nextId(),
    user_id: people.owner.id,
    driver_id: people.owner.id,
    trip_date: '2025-01-06',
    source: 'auto',
    purpose: 'Lawn mowing for Ada Fern',
    classification: 'business',
    from_kind: 'job',
    from_label: 'Ben Moss, 2 Back Lane',
    to_kind: 'job',
    to_label: 'Ada Fern, 1 High Street',
    method: 'lookup',
    miles_lookup: 10,
    miles_counted: 10,
    lookup_source: 'geoapify',
    missed_fence: false,
    stale: false,
    edited: false,
    ...empty(
      'vehicle_id driver_name leg_index auto_key from_job_id from_lat from_lng to_job_id to_lat to_lng',
    ),
    ...empty('started_at ended_at miles_recorded recorded_flag lookup_fetched_at lookup_data_date'),
    ...empty('confirmed_at confirmed_by ever_confirmed_at kept_at edit_history'),
    created_at: created,
    updated_at: created,
    ...fields,
  };
}

export function aMember(fields: Partial<Row<'business_members'>> = {}): Row<'business_members'> {
  return {
    id: nextId(),
    business_id: people.owner.id,
    user_id: people.crew.id,
    role: 'operator',
    ...empty('display_name team_label color clock_pin_hash hourly_rate can_see_pay can_see_finances'),
    past_rates: [],
    is_active: true,
    can_autopay: false,
    created_at: created,
    ...fields,
  };
}

type Words<Text extends string> = Text extends `${infer Word} ${infer Rest}` ? Word | Words<Rest> : Text;

/** Null in each of these columns. */
function empty<Columns extends string>(columns: Columns) {
  return Object.fromEntries(columns.split(' ').map((column) => [column, null])) as Record<
    Words<Columns>,
    null
  >;
}
