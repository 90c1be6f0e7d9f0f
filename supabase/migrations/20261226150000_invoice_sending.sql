-- What sending an invoice and collecting its money leave behind.

-- Booking, invoice, reminder and contract e-mails to clients
create table email_queue (
  id uuid primary key default gen_random_uuid(),
  merchant_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  job_id uuid,
  invoice_id uuid,
  contract_id uuid,
  kind text not null check (kind in ('booking', 'invoice', 'invoice_reminder', 'contract')),
  subject text not null,
  body text not null,
  status text not null default 'pending' check (
    status in ('pending', 'sent', 'delivered', 'opened', 'bounced', 'failed')
  ),
  provider_message_id text,
  recipient text,
  -- Tells that a mail is the same as an earlier one: see `claim_invoice_mail` and `queue_booking_mails`. Of a mail
  -- about a contract it is the purpose, "invite" or "closed".
  fingerprint text,
  -- Of a booking notice: what its sender added to the visit's details, so that it can be worded again when it goes.
  details json,
  send_after timestamptz,
  -- When the minute job last took it
  tried_at timestamptz,
  sent_at timestamptz,
  created_at timestamptz not null default now(),
  constraint email_queue_client_id_fkey
    foreign key (client_id, merchant_id) references clients (id, user_id) deferrable,
  constraint email_queue_job_id_fkey
    foreign key (job_id, merchant_id) references jobs (id, user_id) deferrable,
  constraint email_queue_invoice_id_fkey
    foreign key (invoice_id, merchant_id) references invoices (id, user_id) deferrable
);
create index on email_queue (merchant_id);
create index on email_queue (client_id, created_at);
create index on email_queue (job_id) where job_id is not null;
create index on email_queue (invoice_id) where invoice_id is not null;
create index on email_queue (provider_message_id) where provider_message_id is not null;

alter table email_queue enable row level security;
create policy "staff read" on email_queue for select
  using (merchant_id = any (array(select private.staff_of())));

-- An owner's own mailbox, through which their e-mails go out. `keys` is encrypted.
create table mailbox_senders (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  kind text not null check (kind in ('gmail', 'microsoft')),
  email text not null,
  status text not null default 'active' check (status in ('active', 'needs_reconnect')),
  keys text not null,
  last_used_at timestamptz,
  created_at timestamptz not null default now(),
  unique (user_id, kind)
);

-- Invitations to save a card or bank account for AutoPay. The id is the secret part of the link.
create table setup_links (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  url text not null,
  card_url text,
  max_amount_cents integer,
  created_at timestamptz not null default now(),
  used_at timestamptz,
  constraint setup_links_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable
);
create index on setup_links (user_id);
create index on setup_links (client_id, created_at);

-- What runs at the card processor, or ran there
create table card_payments (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  invoice_id uuid not null,
  -- For a pay page, the id of its checkout session: the page has no payment intent until the client pays.
  intent_id text not null unique,
  -- Known once the client has paid, also for a pay page. Refunds and disputes name the payment by it.
  payment_intent_id text unique,
  via text not null check (via in ('charge', 'sheet', 'checkout')),
  -- The one way to pay that a pay page offers, such as "card" or "payto".
  page_method text,
  status text not null default 'open' check (status in ('open', 'settling', 'succeeded', 'failed', 'canceled')),
  amount_cents integer not null,
  -- The money arrived, but the invoice had been changed or closed. The owner has to sort that out.
  is_unmatched boolean not null default false,
  owner_told_at timestamptz,
  -- Its fee was lowered by a referral credit, which is used up if the money arrives.
  uses_credit boolean not null default false,
  -- When the processor was last asked about its refunds and disputes.
  refunds_read_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint card_payments_invoice_id_fkey
    foreign key (invoice_id, user_id) references invoices (id, user_id) deferrable
);
create unique index card_payments_one_running on card_payments (invoice_id) where status in ('open', 'settling');
create index on card_payments (user_id);
create index on card_payments (invoice_id);
create index on card_payments (updated_at) where is_unmatched and owner_told_at is null;
create trigger card_payments_version before update on card_payments
  for each row execute function private.set_version();

-- Events of other companies' services that have been dealt with: each may come again.
create table outside_events (
  provider text not null,
  event_ref text not null,
  created_at timestamptz not null default now(),
  primary key (provider, event_ref)
);

-- Without a policy only the server reaches them.
alter table mailbox_senders enable row level security;
alter table setup_links enable row level security;
alter table card_payments enable row level security;
alter table outside_events enable row level security;

/** The owner confirms how the business handles tax, before its first invoice or later in the settings. */
create function confirm_invoice_setup(p_registered boolean, p_tax_rate numeric, p_registration_id text)
  returns profiles
  language plpgsql security definer set search_path = '' as $$
declare
  registration text := nullif(trim(p_registration_id), '');
  business public.profiles;
begin
  select * into business from public.profiles where id = any (array(select private.owner_of()));
  perform private.require(found);
  if (business.country in ('AU', 'NZ', 'US', 'GB', 'CA')) is not true then
    raise exception 'invoice_setup_country_required';
  end if;
  if p_registered is null then
    raise exception 'invoice_setup_choice_required';
  end if;
  if p_registered and (p_tax_rate > 0 and p_tax_rate <= 30) is not true then
    raise exception 'invoice_setup_rate_invalid';
  end if;
  if p_registered and business.country in ('AU', 'GB') and registration is null or length(registration) > 40 then
    raise exception 'invoice_setup_id_invalid';
  end if;

  update public.profiles
    set is_gst_registered = p_registered, custom_tax_rate = case when p_registered then p_tax_rate end,
      business_abn = registration, invoice_setup_complete = true
    where id = business.id
    returning * into business;
  return business;
end $$;

/**
 * Adds the draft of an invoice or a quote and gives the visit to it, or does neither: a draft that stood alone could
 * go out beside the invoice that the visit gets next. A visit that is settled is left as it is. Answers when the
 * draft was created.
 */
create function add_visit_invoice(p_job_id uuid, p_invoice json) returns timestamptz
  language plpgsql set search_path = '' as $$
declare
  draft public.invoices := json_populate_record(null::public.invoices, p_invoice);
  visit public.jobs;
begin
  perform private.require(draft.user_id = any (array(select private.staff_of())));
  -- Of two phones at once, the second finds the invoice of the first.
  select * into visit from public.jobs where id = p_job_id and user_id = draft.user_id for no key update;
  if exists (select from public.invoices where id = visit.invoice_id and id <> draft.id and status <> 'void') then
    raise exception 'visit_billed_elsewhere';
  end if;
  insert into public.invoices (id, user_id, client_id, type, invoice_number, share_token, client_name_snapshot,
      client_email_snapshot, issue_date, due_date, service_date, valid_until, valid_days, invoice_note, items,
      total_amount, net_amount, stripe_fee, fees_passed, gst_free, gst_amount, secondary_tax_amount,
      secondary_tax_label)
    values (draft.id, draft.user_id, draft.client_id, draft.type, draft.invoice_number, draft.share_token,
      draft.client_name_snapshot, draft.client_email_snapshot, draft.issue_date, draft.due_date, draft.service_date,
      draft.valid_until, draft.valid_days, draft.invoice_note, draft.items, draft.total_amount, draft.net_amount,
      draft.stripe_fee, draft.fees_passed, draft.gst_free, draft.gst_amount, draft.secondary_tax_amount,
      draft.secondary_tax_label)
    returning created_at into draft.created_at;
  update public.jobs set invoice_id = draft.id where id = visit.id and payment_status not in ('paid', 'prepaid');
  return draft.created_at;
end $$;
