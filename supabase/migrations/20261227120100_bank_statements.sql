-- Payments that are found in an uploaded statement. Of the file itself nothing is kept.

-- What was suggested for one deposit, until the owner has answered
create table statement_proposals (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  member_id uuid not null,
  credit json not null,
  candidates json not null,
  created_at timestamptz not null default now(),
  expires_at timestamptz not null
);
create index on statement_proposals (user_id);
create index on statement_proposals (expires_at);
alter table statement_proposals enable row level security;

-- Deposits that were recorded, so that the same statement can be uploaded again
create table statement_credits (
  user_id uuid not null references profiles on delete cascade deferrable,
  fingerprint text not null,
  mode text not null check (mode in ('exact', 'full', 'discount', 'job', 'income')),
  amount_cents bigint not null,
  credited_on date not null,
  invoice_ids uuid[] not null default '{}',
  job_id uuid,
  client_id uuid,
  -- A remittance advice told of it. The bank shows the money as a deposit of its own.
  is_advised boolean not null default false,
  -- What recording it changed. It goes when one of the invoices is reopened.
  undo_state json,
  is_reopened boolean not null default false,
  primary key (user_id, fingerprint),
  constraint statement_credits_job_id_fkey
    foreign key (job_id, user_id) references jobs (id, user_id) deferrable,
  constraint statement_credits_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable
);
create index on statement_credits (job_id);
create index on statement_credits (client_id);
alter table statement_credits enable row level security;

-- How the owner settled a payment that was too small, to be suggested when the payer does it again
create table statement_answers (
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  alias text not null,
  received_cents bigint not null,
  invoice_cents bigint not null,
  choice text not null check (choice in ('full', 'discount')),
  primary key (user_id, client_id, alias, received_cents, invoice_cents),
  constraint statement_answers_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable
);
create index on statement_answers (client_id);
alter table statement_answers enable row level security;

-- What a deposit was not for
create table statement_refusals (
  user_id uuid not null references profiles on delete cascade deferrable,
  fingerprint text not null,
  candidate_key text not null,
  primary key (user_id, fingerprint, candidate_key)
);
alter table statement_refusals enable row level security;
