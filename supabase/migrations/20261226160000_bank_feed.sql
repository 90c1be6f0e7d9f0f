-- The bank accounts that a business has linked, their lines, and which invoice each line paid

-- The business's id at the service that reads its bank accounts
create table bank_holders (
  user_id uuid primary key references profiles on delete cascade deferrable,
  holder_ref text not null unique,
  -- The country whose banks that service reads
  country text not null check (country in ('AU', 'US'))
);
select private.protect('bank_holders');

create table bank_link_sessions (
  id text primary key,
  user_id uuid not null references profiles on delete cascade deferrable,
  member_id uuid not null,
  created_at timestamptz not null default now(),
  completed_at timestamptz
);
create index on bank_link_sessions (user_id);
select private.protect('bank_link_sessions');

create table bank_feed_connections (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  account_ref text not null,
  -- What the owner agreed to at the bank. One consent can cover several accounts.
  consent_ref text,
  status text not null default 'active' check (status in ('active', 'inactive', 'disconnected')),
  institution_name text,
  display_name text,
  last4 text,
  balance_current_cents bigint,
  -- "incomplete": the last import ran out of time, and goes on soon.
  sync_error text,
  history_note text check (history_note in ('empty', 'waiting')),
  livemode boolean not null default true,
  last_synced_at timestamptz,
  next_import_at timestamptz not null default now(),
  disconnected_at timestamptz,
  created_at timestamptz not null default now(),
  -- Lines from before this day are history. If the account is linked for the first time, this is null, and
  -- the day of `created_at` counts.
  new_from date,
  unique (user_id, account_ref),
  unique (id, user_id)
);
create index on bank_feed_connections (account_ref);
create index on bank_feed_connections (next_import_at) where status <> 'disconnected';
select private.protect('bank_feed_connections');
create policy "owner reads" on bank_feed_connections for select
  using (user_id = any (array(select private.owner_of())));

create table bank_feed_transactions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  connection_id uuid not null,
  line_ref text not null,
  description text not null,
  -- Below 0 for money out
  amount_cents bigint not null,
  currency text,
  status text not null check (status in ('pending', 'posted', 'void')),
  posted_on date,
  historic boolean not null default false,

  -- Which invoices the line paid, or may have paid
  match_action text not null default 'review' check (
    match_action in ('auto_confirmed', 'confirmed', 'waiting', 'ignored', 'best_guess', 'review')
  ),
  match_reason text not null default 'none',
  invoice_ids uuid[] not null default '{}',
  rejected_invoice_ids uuid[] not null default '{}',
  -- What explains a difference between the payment and the invoice. Null if there is none, or if the client
  -- may still pay the rest
  difference_kind text check (difference_kind in ('bank_fee', 'discount', 'tip')),
  difference_cents bigint,
  matched_at timestamptz,
  -- Somebody has decided about the line, so it is never matched automatically again.
  no_auto boolean not null default false,
  seen boolean not null default false,
  -- What the match changed, and what an undo gives back
  undo_state json,
  unique (connection_id, line_ref),
  unique (id, user_id),
  constraint bank_feed_transactions_connection_id_fkey
    foreign key (connection_id, user_id) references bank_feed_connections (id, user_id) deferrable
);
create index on bank_feed_transactions (user_id, posted_on);
-- For `get_bank_feed_attention`
create index on bank_feed_transactions (user_id) where match_action in ('best_guess', 'review') or match_reason = 'reversed';
create index on bank_feed_transactions using gin (invoice_ids) where match_action in ('auto_confirmed', 'confirmed');
select private.protect('bank_feed_transactions');
create policy "owner reads" on bank_feed_transactions for select
  using (user_id = any (array(select private.owner_of())));

-- The names under which clients' payments arrive
create table bank_payers (
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  payer_key text not null,
  -- A match by this name was undone. Until the payer is confirmed anew, matches are only suggested.
  provisional boolean not null default false,
  -- The line from which the payer was learned. Undoing its match deletes the payer.
  transaction_id uuid,
  primary key (user_id, client_id, payer_key),
  constraint bank_payers_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable,
  constraint bank_payers_transaction_id_fkey
    foreign key (transaction_id, user_id) references bank_feed_transactions (id, user_id)
    on delete set null (transaction_id) deferrable
);
create index on bank_payers (client_id);
create index on bank_payers (transaction_id);
select private.protect('bank_payers');
