-- What the server says to clients for a business, and what they answer.
-- A message stands in one table only: `sms_messages`, `client_messages` or `email_queue`.

-- Texts that the server words and sends, and the texts that come back
create table sms_messages (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid,
  job_id uuid,
  invoice_id uuid,
  direction text not null check (direction in ('in', 'out')),
  -- "reminder" is any text about a booking. "keyword" is a STOP, START or HELP, which needs no answer.
  kind text not null check (kind in ('invoice', 'on_my_way', 'reminder', 'reply', 'keyword')),
  template text,
  body text not null,
  -- "scheduled" waits with us. "queued" is being handed to the SMS service, or was, without an answer.
  status text not null check (
    status in ('scheduled', 'queued', 'sent', 'delivered', 'undelivered', 'failed', 'received')
  ),
  twilio_sid text unique,
  -- Our own word, such as "cancelled" and "expired", or the SMS service's number
  error_code text,
  idempotency_key text,
  -- The client's number, in international form
  phone text,
  -- The arrival that was asked for, in words, and the visit's day at that moment: it holds for that day alone.
  eta text,
  visit_date date,
  -- What it cost. The month and the pack that paid get their shares back if it isn't sent.
  credits integer not null default 1,
  paid_with json,
  -- The time that was chosen. A text that is only held, for texting hours or for credits, has none.
  scheduled_for timestamptz,
  -- When it goes. A text that waits for credits has none.
  send_after timestamptz,
  -- When it was handed to the SMS service, whose report may come much later.
  sent_at timestamptz,
  read_at timestamptz,
  -- It failed when nobody was watching, so the bell tells of it.
  surfaced_at timestamptz,
  created_at timestamptz not null default now(),
  unique (user_id, idempotency_key),
  constraint sms_messages_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable,
  constraint sms_messages_job_id_fkey
    foreign key (job_id, user_id) references jobs (id, user_id) deferrable,
  constraint sms_messages_invoice_id_fkey
    foreign key (invoice_id, user_id) references invoices (id, user_id) on delete set null (invoice_id) deferrable
);
create index on sms_messages (client_id, created_at);
create index on sms_messages (job_id) where job_id is not null;
create index on sms_messages (invoice_id) where invoice_id is not null;
create index on sms_messages (phone);
create index on sms_messages (user_id, created_at) where status = 'scheduled';
-- The bell asks for these two every minute.
create index on sms_messages (user_id, created_at) where read_at is null and direction = 'in';
create index on sms_messages (user_id, created_at) where read_at is null and surfaced_at is not null;

-- Messages in the business's own words
create table client_messages (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  job_id uuid,
  invoice_id uuid,
  kind text not null default 'notice' check (kind in ('notice', 'invoice', 'booking')),
  channel text not null check (channel in ('email', 'sms')),
  body text,
  delivery_status text not null,
  provider_message_id text,
  -- Of an e-mail: its address, and when the minute job last took it
  recipient text,
  tried_at timestamptz,
  created_at timestamptz not null default now(),
  sent_at timestamptz,
  constraint client_messages_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable,
  constraint client_messages_job_id_fkey
    foreign key (job_id, user_id) references jobs (id, user_id) deferrable,
  constraint client_messages_invoice_id_fkey
    foreign key (invoice_id, user_id) references invoices (id, user_id) on delete set null (invoice_id) deferrable
);
create index on client_messages (user_id);
create index on client_messages (client_id, created_at);
create index on client_messages (job_id) where job_id is not null;
create index on client_messages (invoice_id) where invoice_id is not null;
create index on client_messages (provider_message_id) where provider_message_id is not null;

alter table sms_messages enable row level security;
create policy "staff read" on sms_messages for select using (user_id = any (array(select private.staff_of())));
alter table client_messages enable row level security;
create policy "staff read" on client_messages for select using (user_id = any (array(select private.staff_of())));

-- The number from which a business's texts come. Only "approved" lets them go.
create table sms_senders (
  user_id uuid primary key references profiles on delete cascade deferrable,
  step text not null default 'not_started' check (
    step in ('not_started', 'number_bought', 'pending', 'approved', 'rejected')
  ),
  country text,
  phone_number text,
  sandbox boolean not null default false,
  reminders_enabled boolean not null default false,
  form json,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create trigger sms_senders_version before update on sms_senders
  for each row execute function private.set_version();

-- A month's row is made by its first text, so each month starts with the whole allowance.
create table sms_credits (
  user_id uuid not null references profiles on delete cascade deferrable,
  -- "2025-04", in the business's zone
  month text not null,
  allowance integer not null default 250,
  used integer not null default 0,
  -- Texts, where `used` counts credits: a long text takes several.
  sent integer not null default 0,
  primary key (user_id, month)
);

-- Bought credits. They count from `paid_at` to `expires_at`, and are used after the month's own.
create table sms_packs (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  credits integer not null,
  used integer not null default 0,
  amount_cents integer not null,
  currency text not null,
  checkout_id text not null unique,
  paid_at timestamptz,
  expires_at timestamptz,
  created_at timestamptz not null default now()
);
create index on sms_packs (user_id);

-- Who answered STOP to one of our numbers. It holds for every business that shares the number.
create table sms_stops (
  phone text not null,
  sender text not null,
  created_at timestamptz not null default now(),
  primary key (phone, sender)
);

-- Without a policy only the server reaches them.
alter table sms_senders enable row level security;
alter table sms_credits enable row level security;
alter table sms_packs enable row level security;
alter table sms_stops enable row level security;
