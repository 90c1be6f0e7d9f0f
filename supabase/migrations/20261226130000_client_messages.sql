-- What the server says to clients for a business, and what they answer.
-- Each message is stored in at most one table: `sms_messages` or `email_queue`.

create table email_queue (
  id uuid primary key default gen_random_uuid(),
  merchant_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  -- If a message in the business's own words was written to several clients with the same address, they get a
  -- single mail. These are the clients besides `client_id`.
  other_client_ids uuid[],
  job_id uuid,
  invoice_id uuid,
  contract_id uuid,
  -- A "letter" and a "visit_message" are in the business's own words. Clients can unsubscribe from letters: see
  -- `unsubscribe_links`.
  kind text not null check (kind in (
    'booking', 'invoice', 'invoice_reminder', 'receipt', 'contract', 'autopay', 'letter', 'visit_message')),
  -- Empty for the business's own words: the subject is added when the mail is sent.
  subject text not null,
  body text not null,
  status text not null default 'pending' check (
    status in ('pending', 'sent', 'delivered', 'opened', 'bounced', 'failed', 'unsubscribed')
  ),
  provider_message_id text,
  recipient text,
  -- A mail and its repeats have the same fingerprint: see `claim_invoice_mail` and `queue_booking_mails`. For
  -- a mail about a contract, it is the purpose: "invite" or "closed".
  fingerprint text,
  -- For a booking notice: what its sender added to the visit's details. The mail is written anew when it is
  -- sent.
  details json,
  -- The time that a member chose, and the earliest time at which the mail may go
  scheduled_for timestamptz,
  send_after timestamptz,
  -- When the minute job last tried to send the mail, or when `change_contract` added it
  tried_at timestamptz,
  sent_at timestamptz,
  created_at timestamptz not null default now(),
  constraint email_queue_client_id_fkey
    foreign key (client_id, merchant_id) references clients (id, user_id) deferrable,
  constraint email_queue_job_id_fkey
    foreign key (job_id, merchant_id) references jobs (id, user_id) deferrable,
  constraint email_queue_invoice_id_fkey
    foreign key (invoice_id, merchant_id) references invoices (id, user_id) deferrable,
  constraint email_queue_contract_id_fkey
    foreign key (contract_id, merchant_id) references contracts (id, user_id) deferrable
);
create index on email_queue (merchant_id, created_at);
create index on email_queue (client_id, created_at);
create index on email_queue (merchant_id) where other_client_ids is not null;
create index on email_queue (job_id) where job_id is not null;
create index on email_queue (invoice_id) where invoice_id is not null;
create index on email_queue (contract_id) where contract_id is not null;
create index on email_queue (provider_message_id) where provider_message_id is not null;
create index on email_queue (created_at) where status = 'pending';

select private.protect('email_queue');
create policy "staff read" on email_queue for select
  using (merchant_id = any (array(select private.staff_of())));

/**
 * A client's e-mails, newest first, without those that `client_messages` lists. Throws for crew and strangers,
 * who would get an empty history otherwise.
 */
create function client_email_history(p_client uuid, p_limit integer) returns setof email_queue
  language plpgsql stable set search_path = '' as $$
begin
  perform private.require(exists (
    select from public.clients where id = p_client and user_id = any (array(select private.staff_of()))));
  return query
    select * from public.email_queue where client_id = p_client and kind not in ('letter', 'visit_message')
    order by coalesce(sent_at, created_at) desc limit p_limit;
end $$;

create table sms_messages (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid,
  job_id uuid,
  invoice_id uuid,
  direction text not null check (direction in ('in', 'out')),
  -- "reminder" is any text about a visit except "on my way". "keyword" is a STOP, START or HELP, which needs
  -- no answer.
  kind text not null check (kind in ('invoice', 'on_my_way', 'reminder', 'reply', 'keyword')),
  template text,
  body text not null,
  -- A "scheduled" text waits here. A "queued" text may have reached the SMS service, which hasn't answered.
  status text not null check (
    status in ('scheduled', 'queued', 'sent', 'delivered', 'undelivered', 'failed', 'received')
  ),
  twilio_sid text unique,
  -- Our own code, such as "cancelled" and "expired", or the number that the SMS service gave
  error_code text,
  idempotency_key text,
  -- The client's number, in international form
  phone text,
  -- The arrival time that the sender gave, such as "14:30", and the day of the visit for which it holds
  eta text,
  visit_date date,
  -- The credits that the text costs. `paid_with` says how many came from the month's allowance and from each
  -- bought pack. They are given back there if the SMS service doesn't take the text.
  credits integer not null default 1,
  paid_with json,
  -- The time that was chosen for the text. Null if it only waits for texting hours or for credits.
  scheduled_for timestamptz,
  -- The earliest time at which the text may go. Null while it waits for credits.
  send_after timestamptz,
  -- When the text was handed to the SMS service, or when the client wrote it
  sent_at timestamptz,
  read_at timestamptz,
  -- Set if the text failed while no member was waiting for it. The bell then shows it.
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
-- The job that sends due texts uses these three indexes every minute.
create index on sms_messages (user_id, created_at) where status = 'scheduled';
create index on sms_messages (sent_at) where status = 'queued';
create index on sms_messages (sent_at) where direction = 'out';
-- The bell uses these two indexes every minute.
create index on sms_messages (user_id, created_at) where read_at is null and direction = 'in';
create index on sms_messages (user_id, created_at) where read_at is null and surfaced_at is not null;

select private.protect('sms_messages');
create policy "staff read" on sms_messages for select using (user_id = any (array(select private.staff_of())));

/** The e-mails in the business's own words. One that is for several clients is listed for each of them. */
create view client_messages with (security_invoker) as
  select id, merchant_id as user_id, reader_id as client_id, job_id, invoice_id,
      case kind when 'letter' then 'notice' else 'booking' end as kind, 'email' as channel,
      status as delivery_status, provider_message_id, created_at, sent_at
    from (
      select client_id as reader_id, * from email_queue
      union all
      select unnest(other_client_ids), * from email_queue where other_client_ids is not null
    ) mail
    where kind in ('letter', 'visit_message');
revoke insert, update, delete on client_messages from anon, authenticated;
