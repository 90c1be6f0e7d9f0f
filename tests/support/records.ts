import type { Row } from '../../local/rows.ts';
import { people } from './people.ts';

// A record as the database would give it back, with the defaults of its table: a test names only what
// matters to it. Each belongs to the standard business, so that it can go into a fresh copy as it is.

let made = 0;
const nextId = () => `00000000-0000-4000-9000-${String(++made).padStart(12, '0')}`;

const created = '2025-01-06T08:00:00+00:00';

export function aClient(fields: Partial<Row<'clients'>> = {}): Row<'clients'> {
  return {
    id: nextId(),
    user_id: people.owner.id,
    name: 'Ada Fern',
    phone: null,
    email: null,
    cc_email: null,
    address_text: null,
    state: null,
    notes: null,
    invoice_name: null,
    invoice_email: null,
    invoice_comment: null,
    invoice_delivery: null,
    usual_payment_method: null,
    ndis_number: null,
    stripe_customer_id: null,
    lat: null,
    lng: null,
    phones: null,
    autopay_limit: null,
    custom_tax_rate: null,
    preferred_day_of_week: null,
    service_frequency_days: null,
    route_order: null,
    use_whatsapp: false,
    unit_billing: false,
    gst_free: false,
    show_service_date: false,
    archived: false,
    reminders_enabled: true,
    pass_fees: null,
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
    display_name: null,
    team_label: null,
    color: null,
    clock_pin_hash: null,
    hourly_rate: null,
    is_active: true,
    can_autopay: false,
    can_see_pay: null,
    can_see_finances: null,
    created_at: created,
    ...fields,
  };
}
