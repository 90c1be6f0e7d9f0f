-- A client's saved card or bank account. A new setup overwrites the row.

create table payment_authorities (
  id uuid primary key default gen_random_uuid(),
  merchant_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  mandate_status text not null default 'active' check (mandate_status in ('active', 'revoked')),
  brand text,
  -- Such as "Visa" and "4242", if known
  card_name text,
  last4 text,
  platform_customer_id text,
  platform_payment_method_id text,
  platform_mandate_id text,
  paused_by text check (paused_by in ('client', 'card_swap', 'edit')),
  is_paused boolean not null default false,
  max_amount numeric,
  max_amount_cents integer,
  -- The limit for one charge to which the client agreed on the setup page
  agreed_cents integer,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (merchant_id, client_id),
  constraint payment_authorities_client_id_fkey
    foreign key (client_id, merchant_id) references clients (id, user_id) deferrable
);
create index on payment_authorities (client_id);
create index on payment_authorities (platform_payment_method_id);

/**
 * Whether AutoPay charges this card or bank account: "on", "paused" or "off". The app and the edge functions
 * select this like a column.
 */
create function autopay_state(authority payment_authorities) returns text
  language sql immutable
  -- Without `set search_path`, the database can inline this function.
  return case
    when authority.mandate_status <> 'active' or authority.platform_customer_id is null
      or authority.platform_payment_method_id is null then 'off'
    when authority.is_paused then 'paused'
    else 'on'
  end;

-- Members can't change `client_id`: one client's card must never pay for another.
select private.protect('payment_authorities', changed => '{is_paused, max_amount, max_amount_cents}');
create policy "staff read" on payment_authorities for select
  using (merchant_id = any (array(select private.staff_of())));
create policy "staff pause and limit what is active" on payment_authorities for update
  using (merchant_id = any (array(select private.staff_of())) and mandate_status = 'active');

/** Staff may lower the limit and raise it again, but not above the amount to which the client agreed. */
create function private.keep_agreed_limit() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new.max_amount_cents := least(new.max_amount_cents, new.agreed_cents);
  new.max_amount := least(new.max_amount, round(new.agreed_cents / 100.0, 2));
  return new;
end $$;
-- Triggers run in the order of their names. So `payment_authorities_staff_limit` and
-- `payment_authorities_staff_pause` come after `payment_authorities_accept_update`, which ignores columns
-- that members may not write.
create trigger payment_authorities_staff_limit before update on payment_authorities
  for each row when (new.agreed_cents is not null) execute function private.keep_agreed_limit();

/**
 * Staff can resume AutoPay that staff paused, or that was paused because the client's name and contact
 * details changed. After a client has ended AutoPay, only a new setup resumes it. A pause for a card swap
 * ends with the swap, unless staff pause AutoPay too, such as when they archive the client.
 */
create function private.keep_others_pause() returns trigger
  language plpgsql set search_path = '' as $$
begin
  if not new.is_paused and old.paused_by <> 'edit' then
    raise exception 'autopay_paused_by_%', old.paused_by;
  end if;
  if old.paused_by <> 'client' then
    new.paused_by := null;
  end if;
  return new;
end $$;
create trigger payment_authorities_staff_pause before update of is_paused on payment_authorities
  for each row when (new.paused_by = old.paused_by) execute function private.keep_others_pause();

create trigger payment_authorities_version before update on payment_authorities
  for each row execute function private.set_version();

/**
 * Pauses AutoPay if a client's name and also their e-mail or phone change: the saved card must not pay for
 * somebody else, such as the house's new owner. If it is still the same person, staff can resume AutoPay.
 */
create function private.pause_former_payer() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if lower(trim(new.email)) is distinct from lower(trim(old.email)) and old.email <> ''
      or private.phone_key(new.phone) is distinct from private.phone_key(old.phone) and old.phone <> '' then
    update public.payment_authorities set is_paused = true, paused_by = 'edit'
      where client_id = new.id and mandate_status = 'active' and (paused_by is null or paused_by = 'card_swap');
  end if;
  return null;
end $$;
create trigger clients_former_payer after update of name on clients
  for each row when (lower(trim(new.name)) <> lower(trim(old.name))) execute function private.pause_former_payer();

-- Links for saving a card or bank account for AutoPay. The id is the secret part of the link.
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
-- Without a policy, only the server reaches this table.
select private.protect('setup_links');

/**
 * Saves the card or bank account that a client has entered on a setup page at `p_at`. The page may have been
 * open in two tabs, and reports can be late: the latest setup counts. `p_limit_cents` is the limit that the
 * page named.
 */
create function save_payment_authority(p_link_id uuid, p_customer_id text, p_payment_method_id text,
    p_mandate_id text, p_brand text, p_at timestamptz, p_limit_cents integer)
  returns void
  language plpgsql set search_path = '' as $$
declare
  link public.setup_links;
begin
  perform from public.clients
    where id = (select client_id from public.setup_links where id = p_link_id) for no key update;
  update public.setup_links set used_at = p_at
    where id = p_link_id and (used_at is null or used_at < p_at) returning * into link;
  if not found or exists (select from public.setup_links where client_id = link.client_id and used_at > p_at) then
    return;
  end if;
  insert into public.payment_authorities
      (merchant_id, client_id, brand, platform_customer_id, platform_payment_method_id, platform_mandate_id,
        max_amount, max_amount_cents, agreed_cents)
    values (link.user_id, link.client_id, p_brand, p_customer_id, p_payment_method_id, p_mandate_id,
      round(p_limit_cents / 100.0, 2), p_limit_cents, p_limit_cents)
    on conflict (merchant_id, client_id) do update set
      mandate_status = 'active', is_paused = false, paused_by = null, brand = excluded.brand,
      platform_customer_id = excluded.platform_customer_id,
      platform_payment_method_id = excluded.platform_payment_method_id,
      platform_mandate_id = excluded.platform_mandate_id,
      max_amount = excluded.max_amount, max_amount_cents = excluded.max_amount_cents,
      agreed_cents = excluded.agreed_cents;
  update public.clients
    set stripe_customer_id = p_customer_id,
      -- If `autopay_limit` stayed lower, the next edit of the client would apply it to the card again.
      autopay_limit = case when autopay_limit is not null
        then greatest(autopay_limit, round(p_limit_cents / 100.0, 2)) end
    where id = link.client_id;
  -- The client has just done what a waiting invitation asks for.
  delete from public.email_queue
    where client_id = link.client_id and kind = 'autopay' and status = 'pending' and tried_at is null;
end $$;

revoke execute on function save_payment_authority from public, anon, authenticated;
grant execute on function save_payment_authority to service_role;

/**
 * The open visits of the client's series, each with all extras of its series, as these can all fall on one
 * visit. Visits of seasons are left out, as they are paid by bills.
 */
create function dearest_visits(p_client_id uuid) returns setof jobs
  language sql stable set search_path = '' as $$
  select dearest.* from public.jobs visit,
    lateral json_populate_record(visit, visit.agreed) series,
    lateral private.with_lines(series, private.lines_of_series(series)) dearest
  where visit.client_id = p_client_id and visit.status = 'pending' and not visit.archived
    and visit.frequency is not null and visit.seasonal_plan_id is null
$$;
revoke execute on function dearest_visits from public, anon, authenticated;
grant execute on function dearest_visits to service_role;
