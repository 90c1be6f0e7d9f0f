-- To add a table for the data of a business, copy this example.
create table clients (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  name text not null,
  phone text,
  email text,
  cc_email text,
  address_text text,
  state text,
  notes text,
  invoice_name text,
  invoice_email text,
  invoice_comment text,
  invoice_delivery text check (invoice_delivery in ('email', 'sms', 'both', 'share')),
  usual_payment_method text check (
    usual_payment_method in ('zelle', 'venmo', 'cash_app', 'check', 'cash', 'card', 'bank_transfer')
  ),
  ndis_number text,
  stripe_customer_id text,
  lat double precision,
  lng double precision,
  phones json,
  autopay_limit numeric,
  custom_tax_rate numeric,
  preferred_day_of_week integer,
  service_frequency_days integer,
  route_order integer,
  use_whatsapp boolean not null default false,
  unit_billing boolean not null default false,
  gst_free boolean not null default false,
  show_service_date boolean not null default false,
  archived boolean not null default false,
  reminders_enabled boolean not null default true,
  pass_fees boolean,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  -- With the business in the foreign key, no row can refer to a client of another business:
  --    constraint jobs_client_id_fkey foreign key (client_id, user_id) references clients (id, user_id) deferrable
  -- REST embeds rely on the name TABLE_COLUMN_fkey.
  unique (id, user_id)
);
create index on clients (user_id, name);
-- Clients can sign in on our site with any of these addresses.
create index on clients (lower(trim(email)));
create index on clients (lower(trim(invoice_email)));
create index on clients (lower(trim(cc_email)));

select private.protect('clients',
  '{
    id, user_id, name, phone, email, cc_email, address_text, notes, invoice_name, invoice_email, invoice_comment,
    invoice_delivery, usual_payment_method, ndis_number, lat, lng, phones, autopay_limit, custom_tax_rate,
    preferred_day_of_week, route_order, use_whatsapp, unit_billing, gst_free, show_service_date, archived,
    reminders_enabled, pass_fees}');
-- The policy for crew needs the table `jobs`, and so comes with it, in the migration of jobs.
create policy "staff" on clients to authenticated using (user_id = any (array(select private.staff_of())));

-- A new `route_order` keeps the client's version, as nobody has edited the client.
create trigger clients_version before update on clients
  for each row execute function private.set_version('route_order');
