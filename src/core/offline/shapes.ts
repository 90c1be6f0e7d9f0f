import type { Database } from '@/core/database';
import { isOneOf, PAID_STATES, type JobStatus, type PaymentStatus } from '@/core/states';

// What of a job or client kept on the phone goes to the backend. The rest, such as the marks of waiting
// changes and what screens add, stays on the phone.

type Tables = Database['public']['Tables'];
type Fields = Record<string, unknown>;

/** In a client's change: the new address goes to the client's open jobs too. Not a column. */
export const RESTAMP_JOBS_FLAG = '_restampJobs';

const words = (text: string) => text.split(/\s+/);

const JOB_UPDATE = words(
  `client_id service_type price description scheduled_date status duration_minutes sort_order completed_at
  started_at notes extra_items frequency location_address recurrence_source_id skip_reason start_time
  fixed_start_time assigned_to helper_id end_after_visits end_on_date visit_number unit_line_items edit_reason
  edited_by edited_at pass_fees_to_client seasonal_plan_id paid_at payment_status bill_to_invoice_id
  recurring_items property_id lat lng confirmation_sent_at email_status resend_message_id`,
);
const JOB_INSERT = {
  always: words('id service_type price description scheduled_date duration_minutes sort_order'),
  orNull: words('frequency location_address recurrence_source_id'),
  unlessEmpty: words(
    `notes start_time fixed_start_time assigned_to helper_id bill_to_invoice_id origin_quote_id quote_visit_id
    property_id`,
  ),
  unlessNull: words(
    `extra_items unit_line_items recurring_items end_after_visits end_on_date visit_number seasonal_plan_id
    pass_fees_to_client started_at completed_at skip_reason edit_reason edited_by edited_at payment_status`,
  ),
};
const CLIENT = words(
  `name phone email cc_email address_text lat lng notes use_whatsapp pass_fees invoice_comment autopay_limit
  custom_tax_rate preferred_day_of_week phones unit_billing gst_free reminders_enabled invoice_name invoice_email
  ndis_number show_service_date invoice_delivery archived usual_payment_method`,
);

const isPresent = (value: unknown): boolean => value !== undefined;
const isNotNull = (value: unknown): boolean => value !== undefined && value !== null;
const isNotEmpty = (value: unknown): boolean => !!value;

function pick(source: Fields, columns: string[], isSent = isPresent): Fields {
  return Object.fromEntries(
    columns.filter((column) => isSent(source[column])).map((column) => [column, source[column]]),
  );
}

interface Payment {
  payment_status?: PaymentStatus | null;
  paid_at?: string | null;
}

/** Only the server may say that a job is paid; the phone may take it back. */
export function stripServerOwnedPayment<Patch extends Payment>(patch: Patch): Patch {
  const stripped = { ...patch };
  if (isOneOf(PAID_STATES, stripped.payment_status)) delete stripped.payment_status;
  if (stripped.paid_at) delete stripped.paid_at;
  return stripped;
}

/** `ownerId` is the business. */
export function toServerJobInsert(job: Fields, ownerId: string): Tables['jobs']['Insert'] {
  const source: Fields = stripServerOwnedPayment(job);
  return {
    ...pick(source, JOB_INSERT.always),
    user_id: ownerId,
    client_id: (source.clientId || source.client_id) as string | undefined,
    status: source.status === 'pending_sync' ? 'pending' : (source.status as JobStatus | undefined),
    ...Object.fromEntries(JOB_INSERT.orNull.map((column) => [column, source[column] || null])),
    ...pick(source, JOB_INSERT.unlessEmpty, isNotEmpty),
    ...pick(source, JOB_INSERT.unlessNull, isNotNull),
    // Without a property the place is the client's.
    ...(source.property_id ? pick(source, ['lat', 'lng'], isNotNull) : {}),
  };
}

export function toServerJobUpdate({ clientId, ...patch }: Fields): Tables['jobs']['Update'] {
  return pick(clientId === undefined ? patch : { ...patch, client_id: clientId }, JOB_UPDATE);
}

/** `ownerId` is the business. */
export const toServerClientInsert = (client: Fields, ownerId: string): Tables['clients']['Insert'] =>
  ({
    ...pick({ ...client, archived: client.archived ?? undefined }, ['id', ...CLIENT]),
    user_id: ownerId,
  }) as Tables['clients']['Insert'];

export const toServerClientUpdate = (patch: Fields): Tables['clients']['Update'] => pick(patch, CLIENT);
