-- A client's saved card or bank account. Setting it up again takes the row over.

create table payment_authorities (
  id uuid primary key default gen_random_uuid(),
  merchant_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  mandate_status text not null default 'active' check (mandate_status in ('active', 'revoked')),
  brand text,
  platform_customer_id text,
  platform_payment_method_id text,
  paused_by text check (paused_by in ('client', 'card_swap')),
  is_paused boolean not null default false,
  max_amount numeric,
  max_amount_cents integer,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (merchant_id, client_id),
  constraint payment_authorities_client_id_fkey
    foreign key (client_id, merchant_id) references clients (id, user_id) deferrable
);
create index on payment_authorities (client_id);

alter table payment_authorities enable row level security;
create policy "staff read" on payment_authorities for select
  using (merchant_id = any (array(select private.staff_of())));
create policy "staff pause and limit what is active" on payment_authorities for update
  using (merchant_id = any (array(select private.staff_of())) and mandate_status = 'active');

-- With `client_id` among them: one client's card must never pay for another.
create trigger payment_authorities_server_columns before update on payment_authorities
  for each row execute function private.keep_server_columns(
    'id', 'merchant_id', 'client_id', 'mandate_status', 'brand', 'platform_customer_id',
    'platform_payment_method_id', 'paused_by', 'created_at');

/**
 * Who changes the pause by hand takes it over: turning cards on again must not charge a client whom staff have paused
 * since.
 */
create function private.take_over_pause() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new.paused_by := null;
  return new;
end $$;
-- By its name it runs after the trigger above, which puts a forged `paused_by` back.
create trigger payment_authorities_taken_over before update on payment_authorities
  for each row when (new.is_paused <> old.is_paused and new.paused_by is not distinct from old.paused_by)
  execute function private.take_over_pause();

create trigger payment_authorities_version before update on payment_authorities
  for each row execute function private.set_version();
