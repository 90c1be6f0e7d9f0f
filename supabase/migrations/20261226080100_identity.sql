-- A person. The owner's row is also the business, and other tables refer to its id.
create table profiles (
  id uuid primary key references auth.users on delete cascade deferrable,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  full_name text,
  phone text,
  email text,
  language text check (language in ('en', 'es')),
  -- Only a hash of the token: see `put_push_token_away`.
  push_token text,
  sms_copy_to_clipboard boolean not null default false,

  -- The business
  business_name text,
  country text,
  tzid text,
  operator_mode text,
  logo_url text,
  home_address text,
  home_lat double precision,
  home_lng double precision,
  default_start_time text,
  optimize_direction text check (optimize_direction in ('farthest', 'nearest')),
  daily_goal numeric,
  default_helper_id uuid,
  onboarding_complete boolean not null default false,
  auto_clustering_enabled boolean not null default true,

  -- Tax
  is_gst_registered boolean not null default false,
  invoice_setup_complete boolean not null default false,
  business_abn text,
  secondary_tax_label text,
  gst_accounting_basis text not null default 'cash' check (gst_accounting_basis in ('cash', 'accrual')),
  bas_cycle text not null default 'quarterly' check (bas_cycle in ('monthly', 'quarterly', 'annual')),
  custom_tax_rate numeric,
  secondary_tax_rate numeric,

  -- How clients pay
  bank_name text,
  bank_bsb text,
  bank_account text,
  pay_id text,
  show_bank_on_invoices boolean not null default false,
  card_payments_disabled boolean not null default false,
  online_payments_disabled boolean not null default false,
  payment_instructions json,
  default_pass_fees boolean,
  default_autopay_limit numeric,
  referral_fee_credits numeric not null default 0,
  stripe_account_id text,
  stripe_platform text check (stripe_platform in ('us', 'au')),
  stripe_payout_interval text,
  stripe_onboarded boolean not null default false,
  -- The kinds of bank debit that the business can take, such as "payto"
  stripe_bank_debits text[] not null default '{}',
  stripe_requirements_due json not null default '[]',
  stripe_pending_balance_cents integer not null default 0,
  stripe_status_synced_at timestamptz,

  -- Invoices, quotes and texts
  default_invoice_delivery text check (default_invoice_delivery in ('both', 'email', 'sms')),
  default_quote_terms text,
  routing_key text not null default encode(extensions.gen_random_bytes(16), 'hex') unique,
  default_quote_valid_days integer,
  quote_require_signature boolean not null default false,
  message_templates json,
  expense_sender_emails json not null default '[]',

  -- Notices
  reminder_enabled boolean not null default true,
  push_enabled boolean not null default true,
  notify_updates boolean not null default true,
  notify_payment_reminders boolean not null default true,
  notify_crew_alerts boolean not null default true,
  briefing_enabled boolean not null default true,
  reminder_cadence text not null default 'standard' check (reminder_cadence in ('gentle', 'standard', 'advanced')),
  briefing_time text not null default '06:00',
  reminder_schedule_days json check (
    jsonb_typeof(reminder_schedule_days::jsonb) = 'array' and json_array_length(reminder_schedule_days) <= 90
  ),
  reminder_operator_notify_day integer not null default 14 check (reminder_operator_notify_day between 0 and 90)
);
create index on profiles (stripe_account_id) where stripe_account_id is not null;

create table business_members (
  id uuid primary key default gen_random_uuid(),
  business_id uuid not null references profiles on delete cascade deferrable,
  user_id uuid not null,
  role text not null check (role in ('admin', 'office', 'operator')),
  display_name text,
  team_label text,
  color text,
  clock_pin_hash text,
  hourly_rate numeric,
  -- [{until, rate}], the earliest first. `rate` is the hourly pay that applied before the day `until`.
  past_rates jsonb not null default '[]',
  is_active boolean not null default true,
  can_autopay boolean not null default false,
  can_see_pay boolean,
  can_see_finances boolean,
  created_at timestamptz not null default now(),
  unique (business_id, user_id)
);
create unique index business_members_display_name_key on business_members (business_id, lower(display_name))
  where role <> 'admin';
create index on business_members (user_id);

-- These functions return the businesses in which the caller has a certain role, for policies such as
--    using (user_id = any (array(select private.staff_of())))
-- Written like this, the function is called once for each statement, and the rows are found by index. The
-- functions are `security definer`, as the policies of `business_members` call them too. Only active
-- memberships count.

create function private.member_of() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select business_id from public.business_members where user_id = auth.uid() and is_active
$$;

/** The businesses where the caller is owner or office. */
create function private.staff_of() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select business_id from public.business_members
  where user_id = auth.uid() and is_active and role <> 'operator'
$$;

create function private.crew_of() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select business_id from public.business_members
  where user_id = auth.uid() and is_active and role = 'operator'
$$;

create function private.owner_of() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select business_id from public.business_members
  where user_id = auth.uid() and is_active and business_id = user_id
$$;

/** The businesses where the caller may see members' pay: as owner, or as office unless switched off. */
create function private.sees_pay_of() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select business_id from public.business_members
  where user_id = auth.uid() and is_active
    and (business_id = user_id or role = 'office' and can_see_pay is not false)
$$;

/** The businesses whose finances the caller may see: as owner, or as office unless switched off. */
create function private.sees_finances_of() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select business_id from public.business_members
  where user_id = auth.uid() and is_active
    and (business_id = user_id or role = 'office' and can_see_finances is not false)
$$;

create function private.team_of_staff() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select user_id from public.business_members
  where is_active and business_id = any (array(select private.staff_of()))
$$;

select private.protect('profiles',
  changed => '{
    full_name, phone, email, language, push_token, sms_copy_to_clipboard, business_name, tzid, operator_mode,
    logo_url, home_address, home_lat, home_lng, default_start_time, optimize_direction, daily_goal, default_helper_id,
    auto_clustering_enabled, is_gst_registered, business_abn, secondary_tax_label, gst_accounting_basis, bas_cycle,
    custom_tax_rate, secondary_tax_rate, bank_name, bank_bsb, bank_account, pay_id, show_bank_on_invoices,
    payment_instructions, default_pass_fees, default_autopay_limit, default_invoice_delivery, default_quote_terms,
    default_quote_valid_days, quote_require_signature, message_templates, expense_sender_emails, reminder_enabled,
    push_enabled, notify_updates, notify_payment_reminders, notify_crew_alerts, briefing_enabled, reminder_cadence,
    briefing_time, reminder_schedule_days, reminder_operator_notify_day}');
create policy "own, and for staff the team's with the business" on profiles for select to authenticated using (
  id = (select auth.uid()) or id = any (array(select private.team_of_staff()))
);
create policy "own is written" on profiles for update using (id = (select auth.uid()));

create trigger profiles_version before update on profiles
  for each row execute function private.set_version();

/** Computers that hide their time zone, or have none, report "UTC". The app reads "Etc/UTC" as "no zone". */
create function private.forget_utc() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new.tzid := 'Etc/UTC';
  return new;
end $$;
create trigger profiles_no_zone before insert or update of tzid on profiles
  for each row when (new.tzid = 'UTC') execute function private.forget_utc();

/** What all members may read of their business. Its bank account and card payments are left out. */
create view businesses with (security_barrier) as
  select id, business_name, email, country, tzid, home_address, home_lat, home_lng, default_start_time, message_templates
  from profiles
  where id = any (array(select private.member_of()));
-- The view bypasses the row security of `profiles`, so writes through it would too.
revoke insert, update, delete on businesses from anon, authenticated;

-- The token of each person's phone, for sending notices there. Anybody who knows the token could send to the
-- phone, so only the server reads it.
create table push_tokens (
  user_id uuid primary key references profiles on delete cascade deferrable,
  token text not null unique
);
select private.protect('push_tokens');

/**
 * Moves a phone's token from `push_token`, which colleagues can read, to `push_tokens`, and leaves a hash in
 * its place. Each phone gets the notices of one person: the last who signed in there.
 */
create function private.put_push_token_away() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  session uuid := auth.jwt() ->> 'session_id';
begin
  -- Ignore push tokens from an ended session. A change of password signs a lost phone out, but the server
  -- still accepts its requests for up to an hour.
  if new.push_token is not null and session is not null
    and not exists (select from auth.sessions where id = session) then
    new.push_token := old.push_token;
    return new;
  end if;
  delete from public.push_tokens where user_id = new.id;
  if new.push_token is not null then
    update public.profiles set push_token = null
      where id = (select user_id from public.push_tokens where token = new.push_token);
    insert into public.push_tokens values (new.id, new.push_token);
    new.push_token := encode(sha256(convert_to(new.push_token, 'UTF8')), 'hex');
  end if;
  return new;
end $$;
create trigger profiles_first_push_token before insert on profiles
  for each row when (new.push_token is not null) execute function private.put_push_token_away();
create trigger profiles_push_token before update of push_token on profiles
  for each row when (new.push_token is distinct from old.push_token) execute function private.put_push_token_away();

select private.protect('business_members',
  changed => '{
    display_name, team_label, color, clock_pin_hash, hourly_rate, past_rates, is_active, can_autopay, can_see_pay,
    can_see_finances}');
create policy "own is read, also when switched off" on business_members for select
  using (user_id = (select auth.uid()));
create policy "read with the pay right" on business_members for select
  using (business_id = any (array(select private.sees_pay_of())));
create policy "owner changes" on business_members for update
  using (business_id = any (array(select private.owner_of())));

/**
 * A new hourly rate holds from today on, and the old one moves to `past_rates`. A member's first rate also
 * holds for all earlier hours. If `past_rates` is sent as null, the old rates are deleted, and the new one
 * holds for all earlier hours too.
 */
create function private.keep_past_rates() returns trigger
  language plpgsql set search_path = '' as $$
declare
  today date := private.today_of(new.business_id);
begin
  if new.past_rates is null then
    new.past_rates := '[]';
  elsif new.hourly_rate is distinct from old.hourly_rate
    and (old.hourly_rate is not null or old.past_rates <> '[]')
    and (old.past_rates -> -1 ->> 'until')::date is distinct from today
  then
    new.past_rates := old.past_rates || jsonb_build_object('until', today, 'rate', old.hourly_rate);
  end if;
  return new;
end $$;
create trigger business_members_past_rates before update of hourly_rate on business_members
  for each row execute function private.keep_past_rates();

/** If an owner's own name isn't known, the team's lists show the business's name. */
create function private.name_owner() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  update public.business_members set display_name = coalesce(nullif(trim(new.full_name), ''), new.business_name)
    where business_id = new.id and user_id = new.id;
  return null;
end $$;
create trigger profiles_name_owner after update of full_name, business_name on profiles
  for each row
  when ((new.full_name, new.business_name) is distinct from (old.full_name, old.business_name))
  execute function private.name_owner();

/** The caller's membership in their own business, or else in the one that they joined first. */
create function private.current_membership() returns business_members
  language sql stable security definer set search_path = '' as $$
  select m from public.business_members m
  where user_id = auth.uid() and is_active
  order by business_id = user_id desc, created_at, id
  limit 1
$$;

/** The caller's own business. Throws if they have none. */
create function private.require_owner() returns profiles
  language plpgsql stable security definer set search_path = '' as $$
declare
  business public.profiles;
begin
  perform private.require(auth.uid() is not null);
  select * into business from public.profiles where id = any (array(select private.owner_of()));
  if not found then
    raise exception 'owner_required';
  end if;
  return business;
end $$;

create function get_business_id() returns uuid
  language sql stable set search_path = '' as $$
  select business_id from private.current_membership()
$$;

create function get_member_role() returns text
  language sql stable set search_path = '' as $$
  select role from private.current_membership()
$$;

create function get_team_directory()
  returns table (id uuid, user_id uuid, display_name text, role text, team_label text, color text,
    is_active boolean, created_at timestamptz)
  language plpgsql stable security definer set search_path = '' as $$
declare
  business uuid := public.get_business_id();
begin
  perform private.require(business is not null);
  return query
    select m.id, m.user_id, m.display_name, m.role, m.team_label, m.color, m.is_active, m.created_at
    from public.business_members m
    where m.business_id = business
    order by m.created_at, m.id;
end $$;

/**
 * The time zone of the business, or its country's usual one if it has chosen none. `mileageTz` in
 * `functions/_shared/zone.ts` is the same rule.
 */
create function private.zone_of(business uuid) returns text
  language plpgsql stable set search_path = '' as $$
declare
  zone text;
  usual text;
begin
  select case when trim(tzid) ~* '^[a-z]' and trim(tzid) not in ('UTC', 'Etc/UTC') then trim(tzid) end,
      case country when 'US' then 'America/Chicago' when 'AU' then 'Australia/Brisbane' when 'GB' then 'Europe/London'
        when 'NZ' then 'Pacific/Auckland' when 'CA' then 'America/Toronto' else 'UTC' end
    into zone, usual from public.profiles where id = business;
  perform now() at time zone zone;
  return coalesce(zone, usual, 'UTC');
exception when invalid_parameter_value then
  -- Phones can send a zone that the database doesn't know. That must not keep anybody from working.
  return usual;
end $$;

create function private.today_of(business uuid) returns date
  language sql stable set search_path = '' as $$
  select (now() at time zone private.zone_of(business))::date
$$;

/**
 * Whether `at` is between 8:00 and 21:00 where the business is. Only then are clients written to or charged
 * automatically, unless `is_just_asked` is true. `isNight` in `functions/_shared/sendTime.ts` has the same
 * hours.
 */
create function private.is_day_at(business uuid, at timestamptz default now()) returns boolean
  language sql stable set search_path = '' as $$
  select extract(hour from at at time zone private.zone_of(business)) between 8 and 20
$$;

/**
 * Whether `at` is less than an hour ago. A message that was to be sent at that time may still go, even at
 * night. Later, it waits until `is_day_at` is true.
 */
create function private.is_just_asked(at timestamptz) returns boolean
  language sql stable set search_path = '' as $$
  select at > now() - interval '1 hour'
$$;

/**
 * Whether this address hides the user's own. Such an address takes mail only from registered senders, so
 * clients can't write to it. `isRelayAddress` in `functions/_shared/emailAddress.ts` is the same rule.
 */
create function private.is_relay_address(email text) returns boolean
  language sql immutable set search_path = '' as $$
  select trim(email) ~* '@(privaterelay\.appleid|private\.icloud)\.com$'
$$;

/**
 * Makes the caller the owner of a business. Called again, it changes nothing. `p_email` is for owners whose
 * clients can't write to the address that they sign in with.
 *
 * Refuses the logins that owners create for their crew. These have no real e-mail address, so nobody would
 * answer for what the business sends. Crew members can sign up with an address of their own.
 */
create function complete_quick_onboarding(
  p_business_name text, p_country text, p_tzid text, p_platform text, p_email text default null)
  returns void
  language plpgsql security definer set search_path = '' as $$
declare
  caller auth.users;
  given_email text := nullif(trim(p_email), '');
begin
  select * into caller from auth.users where id = auth.uid();
  perform private.require(caller.email_confirmed_at is not null and caller.email not like '%.invalid');
  if coalesce(trim(p_business_name), '') = '' then
    raise exception 'A business needs a name';
  end if;
  if (p_country in ('AU', 'US', 'NZ', 'GB', 'CA')) is not true then
    raise exception 'This country is not supported';
  end if;

  insert into public.profiles as own
    (id, email, full_name, business_name, country, tzid, default_pass_fees, onboarding_complete)
    values (caller.id,
      coalesce(given_email, case when not private.is_relay_address(caller.email) then caller.email end),
      caller.raw_user_meta_data ->> 'full_name', trim(p_business_name), p_country,
      -- British consumers may not be charged the card fee. Owners who only serve companies can change this.
      p_tzid, case when p_country = 'GB' then false end, true)
    on conflict (id) do update set
      -- The row can be older than the business: its owner may have worked for another business before.
      created_at = excluded.created_at,
      email = coalesce(given_email, own.email, excluded.email),
      business_name = excluded.business_name,
      country = excluded.country,
      tzid = excluded.tzid,
      default_pass_fees = excluded.default_pass_fees,
      onboarding_complete = true
    -- If the business is already set up, keep its row. Otherwise a second call could change the country
    -- without the checks of `set_business_country`.
    where not own.onboarding_complete;

  insert into public.business_members (business_id, user_id, role, display_name)
    select id, id, 'admin', coalesce(nullif(trim(full_name), ''), business_name)
    from public.profiles where id = caller.id
    on conflict (business_id, user_id) do nothing;

  -- Store the working week that the settings show by default, or other screens would plan with other hours.
  insert into public.user_schedules (user_id, day_of_week, max_minutes, is_active, start_time)
    select id, weekday, 7 * 60, true, default_start_time
    from public.profiles, generate_series(0, 6) weekday where id = caller.id
    on conflict do nothing;
end $$;
