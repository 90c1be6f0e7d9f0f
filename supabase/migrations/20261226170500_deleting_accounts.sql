-- How people leave: members alone, an owner with the whole business.

-- Why people delete their account. Who they were isn't kept.
create table deletion_answers (
  id uuid primary key default gen_random_uuid(),
  role text not null,
  reason text not null,
  details text,
  created_at timestamptz not null default now()
);
select private.protect('deletion_answers');

-- The tokens of users who sign in with Apple, encrypted
create table apple_sign_ins (
  user_id uuid primary key references auth.users on delete cascade,
  token text not null
);
-- Without a policy, only the server reaches this table.
select private.protect('apple_sign_ins');

/**
 * Whether the caller signs in with Apple, and we can't disconnect that: the app then says how they do it
 * themselves.
 */
create function apple_stays_connected() returns boolean
  language sql stable security definer set search_path = '' as $$
  select private.require(auth.uid() is not null);
  select exists (select from auth.users where id = auth.uid() and raw_app_meta_data -> 'providers' ? 'apple')
    and not exists (select from public.apple_sign_ins where user_id = auth.uid())
$$;

-- What is left at other services after a business was deleted, such as linked bank accounts. After the
-- deletion of a user without a business, that is only their sign-in with Apple. `clean-up-business` clears it
-- up, and then deletes the row.
create table deleted_businesses (
  id uuid primary key,
  -- The linked bank accounts: [{country, account_ref, consent_ref}]
  banks json not null,
  -- Rows of `mailbox_senders`
  mailboxes json not null,
  -- The ids of the business's clients at the card processor, which holds their saved cards
  card_customers json not null,
  card_account text,
  -- The rows of `apple_sign_ins` for all users who were deleted with the business
  apple_sign_ins json not null,
  deleted_at timestamptz not null default now(),
  tried_at timestamptz
);
select private.protect('deleted_businesses');

/**
 * Returns a code that says why the business can't be deleted now, such as while a payment is under way. The
 * app has a text for each code. Returns null if the business can be deleted.
 */
create function private.why_not_deletable(business uuid) returns text
  language sql stable set search_path = '' as $$
  select coalesce(
    (select 'seasonal_charge_in_progress' from public.seasonal_plans
      where user_id = business and billing_status = 'processing' limit 1),
    (select case via when 'charge' then 'autopay_payment' when 'sheet' then 'payment_sheet' else 'invoice_payment' end
        || '_in_progress'
      from public.card_payments where user_id = business and status in ('open', 'settling') limit 1),
    (select 'invoice delivery in progress' from public.invoices_to_collect where user_id = business limit 1),
    -- Before an account is deleted, the app disconnects its Australian banks, but not American ones. An
    -- Australian business can have American banks from before it changed its country. These don't stop the
    -- deletion.
    (select 'bank_feeds_disconnect_first' from public.bank_feed_connections bank
      join public.profiles p on p.id = bank.user_id and p.country = 'AU'
      where bank.user_id = business and bank.status <> 'disconnected'
        and not exists (select from public.bank_holders where user_id = business and country = 'US') limit 1))
$$;

/**
 * Throws if the business can't be deleted yet. If it can, no payment can begin until the transaction ends.
 */
create function private.hold_for_deletion(business uuid) returns void
  language plpgsql set search_path = '' as $$
declare
  obstacle text;
begin
  if not pg_try_advisory_xact_lock(hashtextextended('bank lines of ' || business, 0)) then
    raise exception 'bank_feed_operation_in_progress';
  end if;
  perform from public.invoices where user_id = business order by id for update;
  obstacle := private.why_not_deletable(business);
  if obstacle is not null then
    raise exception '%', obstacle;
  end if;
end $$;

/**
 * Deletes the caller's sign-in and profile. An owner's business is deleted too, with the sign-ins of its
 * team: without a business, they would count as new owners. Members who also belong to another business keep
 * their sign-in. If the caller is only a member, their hours and visits stay, as they belong to the business.
 * The membership keeps the member's name, and is switched off.
 *
 * Called again, it succeeds: the first answer may have been lost.
 */
create function delete_user_account(p_reason text, p_details text) returns void
  language plpgsql security definer set search_path = ''
  -- A business of many years takes longer than the few seconds that members' requests get. The REST service
  -- honours this setting.
  set statement_timeout = '60s' as $$
declare
  person uuid := auth.uid();
  own_role text := coalesce(public.get_member_role(), 'none');
  is_owner boolean := exists (select from public.business_members where business_id = person);
  leaving uuid[] := array[person];
begin
  perform private.require(person is not null);
  perform private.lock_series(business) from private.member_of() business order by business;
  if is_owner then
    perform private.hold_for_deletion(person);
    leaving := leaving || array(
      select user_id from public.business_members team
      where business_id = person and user_id <> person
        and not exists (select from public.business_members where user_id = team.user_id and business_id <> person));
  end if;
  insert into public.deleted_businesses (id, banks, mailboxes, card_customers, card_account, apple_sign_ins)
    select person,
      (select coalesce(json_agg(json_build_object('country', holder.country, 'account_ref', bank.account_ref,
          'consent_ref', bank.consent_ref)), '[]')
        from public.bank_feed_connections bank join public.bank_holders holder using (user_id)
        where user_id = person and bank.status <> 'disconnected'),
      (select coalesce(json_agg(mailbox), '[]') from public.mailbox_senders mailbox where user_id = person),
      (select coalesce(json_agg(stripe_customer_id), '[]') from public.clients
        where user_id = person and stripe_customer_id is not null),
      -- Two businesses can have linked the same account.
      (select stripe_account_id from public.profiles own where id = person
        and not exists (select from public.profiles where stripe_account_id = own.stripe_account_id and id <> person)),
      (select coalesce(json_agg(sign_in), '[]') from public.apple_sign_ins sign_in where user_id = any (leaving))
    where is_owner or exists (select from public.apple_sign_ins where user_id = person);
  if found then
    perform private.call_function('clean-up-business');
  end if;

  -- If the owner signs up again, the texts already used this month still count.
  insert into public.rate_hits (kind, subject, times)
    select 'former_texts', coalesce(mailbox, private.mailbox_of(person)) || month, used from public.sms_credits
    where user_id = person and month = private.sms_month(person);

  -- The business's rows refer to each other, and all of them are deleted.
  set constraints all deferred;
  delete from auth.users where id = any (leaving);
  if not found then
    return;
  end if;
  delete from public.support_tickets where user_id = any (leaving);
  delete from public.support_threads where user_id = any (leaving);
  delete from public.rate_hits where subject = any (leaving::text[]);
  delete from public.app_events where body ->> 'user_id' = any (leaving::text[]);
  delete from public.debug_reports where body ->> 'user_id' = any (leaving::text[]);
  insert into public.deletion_answers (role, reason, details)
    values (own_role, left(coalesce(p_reason, 'other'), 100), left(p_details, 2000));
  update public.business_members set is_active = false where user_id = person;
end $$;

/** Reserves the next deleted business for the clean-up. If that fails, it comes again an hour later. */
create function claim_deleted_business() returns setof deleted_businesses
  language sql set search_path = '' as $$
  update public.deleted_businesses set tried_at = now()
    where id = (
      select id from public.deleted_businesses where tried_at is null or tried_at < now() - interval '1 hour'
      order by deleted_at limit 1 for update skip locked)
    returning *
$$;

/**
 * Files of a deleted business, whose id is the first folder in each bucket. Returns only as many as one call
 * can remove.
 */
create function files_left_behind(p_business_id uuid) returns table (bucket_id text, name text)
  language sql stable security definer set search_path = '' as $$
  select bucket_id, name from storage.objects
  where name like p_business_id || '/%' and exists (select from public.deleted_businesses where id = p_business_id)
  limit 1000
$$;

/**
 * Refuses a file whose business was deleted during the upload. The storage asked the policies when the upload began,
 * and nothing would remove the file. Runs after the insert, so that a policy's refusal comes first: phones know it by
 * its words, and then give the file up.
 */
create function private.refuse_file_of_nobody() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform from public.profiles
    where id = substring(new.name from '^([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})/')::uuid for key share;
  if not found then
    raise exception 'The file belongs to no business' using errcode = '42501';
  end if;
  return null;
end $$;
create trigger files_have_business after insert on storage.objects
  for each row when (new.bucket_id <> 'App_Download') execute function private.refuse_file_of_nobody();

-- Makes up for calls that were lost, and tries again what failed.
select cron.schedule('clean-up-business', '5-59/10 * * * *', $$
  select private.call_function('clean-up-business')
  where exists (
    select from public.deleted_businesses where tried_at is null or tried_at < now() - interval '1 hour')
$$);

revoke execute on function claim_deleted_business, files_left_behind from public, anon, authenticated;
grant execute on function claim_deleted_business, files_left_behind to service_role;
