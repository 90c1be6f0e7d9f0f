-- Recent actions of the kinds for which there are limits
create table rate_hits (
  id uuid primary key default gen_random_uuid(),
  kind text not null,
  subject text not null,
  -- How many actions, kilobytes or SMS credits this row stands for
  times integer not null default 1,
  created_at timestamptz not null default now()
);
create index on rate_hits (kind, subject, created_at);
-- Without a policy, only the server reaches this table.
select private.protect('rate_hits');

/**
 * The business of the member whose id is `subject`, preferably one that they own. Members who are switched
 * off count too. Null if there is no such member.
 */
create function private.business_of_member(subject text) returns text
  language plpgsql stable set search_path = '' as $$
begin
  return (
    select business_id from public.business_members
    where user_id = case when subject ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then subject::uuid end
    order by business_id = user_id desc, is_active desc, created_at limit 1);
end $$;

/**
 * Counts an action of `p_subject`. Returns the id of the count, with which it can be taken back. If there
 * would be more than `p_most` within `p_minutes`, returns null and counts nothing.
 */
create function count_hit(p_kind text, p_subject text, p_most integer, p_minutes integer, p_times integer default 1)
  returns uuid language plpgsql set search_path = '' as $$
declare
  hit uuid;
begin
  -- Run one call at a time, or simultaneous calls could pass the limit.
  perform pg_advisory_xact_lock(hashtextextended(concat_ws(' ', 'hits', p_kind, p_subject), 0));
  delete from public.rate_hits
    where kind = p_kind and subject = p_subject and created_at < now() - make_interval(mins => p_minutes);
  insert into public.rate_hits (kind, subject, times)
    select p_kind, p_subject, p_times
    where p_times + (
      select coalesce(sum(times), 0) from public.rate_hits where kind = p_kind and subject = p_subject) <= p_most
    returning id into hit;
  return hit;
end $$;

/** Counts stored kilobytes for the subject's whole business, so that more logins don't raise the limit. */
create function count_stored(p_kind text, p_subject text, p_most integer, p_kilobytes integer) returns uuid
  language sql set search_path = '' as $$
  select public.count_hit(p_kind, coalesce(private.business_of_member(p_subject), p_subject), p_most, 24 * 60, p_kilobytes)
$$;

/** How many kilobytes the members of the business have stored in rows within 24 hours. */
create function private.stored_today(business text) returns bigint
  language plpgsql stable set search_path = '' as $$
begin
  return (select sum(times) from public.rate_hits
    where kind = 'kilobytes' and created_at > now() - interval '24 hours'
      and subject in (select user_id::text from public.business_members where business_id = business::uuid));
end $$;

-- Businesses share one address for e-mails and, in each country, one number for texts. If somebody signed up
-- to write to thousands of strangers, the mail and SMS services would block the address and the numbers for
-- all businesses.

/**
 * A hash of the owner's mailbox. Addresses of one mailbox give the same hash: "me+lawns@" and "me@" or, at
 * Gmail, addresses with and without dots. The limits of new businesses count by mailbox, as an account can
 * be deleted and created again.
 */
create function private.mailbox_of(business uuid) returns text
  language plpgsql stable security definer set search_path = '' as $$
begin
  return (select encode(sha256(convert_to(regexp_replace(
      regexp_replace(lower(coalesce(email, id::text)), '@googlemail\.com$', '@gmail.com'),
      '\+[^@]*|\.(?=[^@]*@gmail\.com$)', '', 'g'), 'UTF8')), 'hex')
    from auth.users where id = business);
end $$;

/** How many e-mails, and how many SMS credits, a new business may use in 24 hours. Null for others. */
create function private.most_a_day(business uuid) returns integer
  -- Not `language sql`: scheduled runs call this for each business, and each call would be planned anew.
  language plpgsql stable set search_path = '' as $$
begin
  return (select 200 from public.profiles
    where id = business and created_at > now() - interval '14 days' and not stripe_onboarded);
end $$;

/**
 * How many e-mails ("newcomer_mail") or SMS credits ("newcomer_text") a new business may still use now. Null
 * for others.
 */
create function private.left_today(business uuid, of_kind text) returns bigint
  language plpgsql stable set search_path = '' as $$
declare
  most integer := private.most_a_day(business);
begin
  if most is null then
    return null;
  end if;
  return most - (select coalesce(sum(times), 0) from public.rate_hits
    where kind = of_kind and subject = private.mailbox_of(business) and created_at > now() - interval '24 hours');
end $$;

/** Whether the business may send another mail now. If not, its queued mails wait. */
create function private.may_mail(business uuid) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return coalesce(private.left_today(business, 'newcomer_mail') > 0, true);
end $$;

-- The e-mail addresses of clients to whom the business `user_id` has sent a mail or a link. On our site,
-- clients must sign in with one of these addresses to see the business.
create table told_addresses (
  user_id uuid references profiles on delete cascade deferrable,
  -- In lower case
  email text,
  since timestamptz not null default now(),
  -- The id that `count_client_mail` returned for the first mail
  hit_id uuid,
  primary key (user_id, email)
);
create index on told_addresses (email);
create index on told_addresses (hit_id);
-- Without a policy, only the server reaches this table.
select private.protect('told_addresses');

/**
 * Stores the addresses of a mail to a client. If the business is new, counts the mail as `count_hit` does.
 * When it reaches its limit, the owner gets a notice, at most once in 24 hours, that further mails wait.
 */
create function count_client_mail(p_business_id uuid, p_addresses text[]) returns uuid
  language plpgsql set search_path = '' as $$
declare
  most integer := private.most_a_day(p_business_id);
  hit uuid := gen_random_uuid();
begin
  if most is not null then
    hit := public.count_hit('newcomer_mail', private.mailbox_of(p_business_id), most, 24 * 60);
    if not private.may_mail(p_business_id) and not exists (
        select from public.notices
        where user_id = p_business_id and kind = 'mail_limit' and due_at > now() - interval '24 hours') then
      insert into public.notices (user_id, kind, about, facts, sent_at, mail_due_at)
        values (p_business_id, 'mail_limit', current_date, json_build_object('most', most), now(), now());
    end if;
  end if;
  insert into public.told_addresses (user_id, email, hit_id)
    select distinct p_business_id, lower(trim(address)), hit from unnest(p_addresses) address
    where hit is not null and trim(address) <> ''
    on conflict do nothing;
  return hit;
end $$;

/** Takes back the count of a mail that isn't known to be sent. */
create function take_back_client_mail(p_hit uuid) returns void
  language sql set search_path = '' as $$
  delete from public.rate_hits where id = p_hit;
  delete from public.told_addresses where hit_id = p_hit;
$$;

/**
 * Whether the business reached its limit of e-mails in the last two days. If so, payment reminders and
 * members' own messages may be sent later than usual.
 */
create function private.had_to_wait(business uuid) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return exists (select from public.notices
    where user_id = business and kind = 'mail_limit' and due_at > now() - interval '2 days');
end $$;

revoke execute on function count_hit, count_stored, count_client_mail, take_back_client_mail from public, anon, authenticated;
grant execute on function count_hit, count_stored, count_client_mail, take_back_client_mail to service_role;

-- `count_hit` deletes a subject's old rows only when the subject does the same again. The longest limit
-- covers 30 days.
select cron.schedule('forget-rate-hits', '49 15 * * *', $$
  delete from public.rate_hits where created_at < now() - interval '31 days' $$);
