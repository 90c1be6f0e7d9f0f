import type { Database } from '@/core/database';
import { isOneOf, PAID_STATES, type JobStatus, type PaymentStatus } from '@/core/states';

// The columns of a cached job or client that are sent to the backend. The rest stays on the phone, such as marks of
// waiting changes and what screens add.

type Tables = Database['public']['Tables'];
type Fields = Record<string, unknown>;

/** Is true in a change of a client if the client's open jobs get the new address too. Not a column. */
export const RESTAMP_JOBS_FLAG = '_restampJobs';

/** Columns of a client that only make sense together. */
export const ADDRESS_COLUMNS: (keyof Tables['clients']['Row'])[] = ['address_text', 'lat', 'lng'];
export const PHONE_COLUMNS: (keyof Tables['clients']['Row'])[] = ['phone', 'phones', 'use_whatsapp'];

/**
 * When a column is sent: with a new row, with a change, always or never. The objects below don't compile if they lack a
 * column that members may write.
 */
type SentWhen = 'new' | 'changed' | 'always' | 'never';

const JOB: Record<keyof Tables['jobs']['Update'], SentWhen> = {
  id: 'new',
  user_id: 'never',
  client_id: 'always',
  property_id: 'always',
  service_type: 'always',
  description: 'always',
  notes: 'always',
  location_address: 'always',
  lat: 'always',
  lng: 'always',
  price: 'always',
  duration_minutes: 'always',
  sort_order: 'always',
  scheduled_date: 'always',
  start_time: 'always',
  fixed_start_time: 'always',
  status: 'always',
  skip_reason: 'always',
  edit_reason: 'always',
  started_at: 'always',
  completed_at: 'always',
  edited_at: 'always',
  assigned_to: 'always',
  helper_id: 'always',
  edited_by: 'always',
  archived: 'never',
  updated_at: 'never',
  frequency: 'always',
  recurrence_source_id: 'always',
  end_on_date: 'always',
  end_after_visits: 'always',
  visit_number: 'always',
  recurring_items: 'always',
  payment_status: 'always',
  stripe_payment_intent_id: 'never',
  stripe_fee: 'never',
  paid_at: 'changed',
  payment_processing_at: 'never',
  invoice_id: 'never',
  bill_to_invoice_id: 'always',
  origin_quote_id: 'new',
  quote_visit_id: 'new',
  seasonal_plan_id: 'always',
  pass_fees_to_client: 'always',
  unit_line_items: 'always',
  extra_items: 'always',
  email_status: 'changed',
  resend_message_id: 'changed',
  confirmation_sent_at: 'changed',
};

const CLIENT: Record<keyof Tables['clients']['Update'], SentWhen> = {
  id: 'new',
  user_id: 'never',
  name: 'always',
  phone: 'always',
  email: 'always',
  cc_email: 'always',
  address_text: 'always',
  notes: 'always',
  invoice_name: 'always',
  invoice_email: 'always',
  invoice_comment: 'always',
  invoice_delivery: 'always',
  usual_payment_method: 'always',
  ndis_number: 'always',
  lat: 'always',
  lng: 'always',
  phones: 'always',
  autopay_limit: 'always',
  custom_tax_rate: 'always',
  preferred_day_of_week: 'always',
  route_order: 'never',
  use_whatsapp: 'always',
  unit_billing: 'always',
  gst_free: 'always',
  show_service_date: 'always',
  archived: 'always',
  reminders_enabled: 'always',
  pass_fees: 'always',
};

const pick = (source: Fields, table: Record<string, SentWhen>, event: 'new' | 'changed'): Fields =>
  Object.fromEntries(
    Object.entries(source).filter(
      ([column, value]) => value !== undefined && [event, 'always'].includes(table[column] ?? 'never'),
    ),
  );

interface Payment {
  payment_status?: PaymentStatus | null;
  paid_at?: string | null;
}

/** Only the server may mark a job as paid. */
export function stripServerOwnedPayment<Patch extends Payment>(patch: Patch): Patch {
  const stripped = { ...patch };
  if (isOneOf(PAID_STATES, stripped.payment_status)) delete stripped.payment_status;
  if (stripped.paid_at) delete stripped.paid_at;
  return stripped;
}

export function toServerJobInsert(job: Fields, businessId: string): Tables['jobs']['Insert'] {
  const source: Fields = stripServerOwnedPayment(job);
  // A column that a form has left empty gets its default.
  const given = Object.entries(pick(source, JOB, 'new')).filter(
    ([, value]) => value !== null && value !== '',
  );
  return {
    ...Object.fromEntries(given),
    user_id: businessId,
    client_id: (source.clientId || source.client_id) as string | undefined,
    status: source.status === 'pending_sync' ? 'pending' : (source.status as JobStatus | undefined),
  };
}

export function toServerJobUpdate({ clientId, ...patch }: Fields): Tables['jobs']['Update'] {
  return pick(clientId === undefined ? patch : { ...patch, client_id: clientId }, JOB, 'changed');
}

export const toServerClientInsert = (client: Fields, businessId: string): Tables['clients']['Insert'] =>
  ({
    ...pick({ ...client, archived: client.archived ?? undefined }, CLIENT, 'new'),
    user_id: businessId,
  }) as Tables['clients']['Insert'];

export const toServerClientUpdate = (patch: Fields): Tables['clients']['Update'] =>
  pick(patch, CLIENT, 'changed');
