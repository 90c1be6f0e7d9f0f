-- Clients and accountants have no account. They sign in on our site with a link that we mail to their
-- address. Their browser then stays signed in for some weeks.

create table site_keys (
  id uuid primary key default gen_random_uuid(),
  -- In lower case
  email text not null,
  -- A link opens one session.
  kind text not null check (kind in ('link', 'session')),
  -- The page to which a link leads
  page text check (page in ('portal', 'accountant')),
  language text,
  -- The hash of the link's or session's secret. A link gets its secret when we first try to mail it.
  hash text unique,
  -- When the reader signed in with a link
  opened_at timestamptz,
  mailed_at timestamptz,
  -- When we last began to mail a link
  tried_at timestamptz,
  expires_at timestamptz not null
);
create index on site_keys (expires_at) where kind = 'link' and mailed_at is null;
-- Without a policy, only the server reaches this table.
select private.protect('site_keys');

/**
 * Whether the client can sign in on our site with one of their addresses. An archived client can if they
 * still owe something, or have a season that is still being billed.
 */
create function has_portal(client clients) returns boolean
  language sql stable set search_path = '' as $$
  select concat(client.email, client.invoice_email, client.cc_email) ~ '\S' and (
    not client.archived
    or exists (
      select from public.invoices
      where client_id = client.id and type = 'invoice' and status = any (private.resendable_invoice_statuses())
        and total_amount > 0)
    or exists (
      select from public.seasonal_plans where client_id = client.id and billing_status = any (private.billed_plan_states())))
$$;

/** The clients, of any business, who can sign in on our site with this address. */
create function clients_at(p_email text) returns setof clients
  language sql stable set search_path = '' as $$
  select * from public.clients
  where (lower(trim(email)) = p_email or lower(trim(invoice_email)) = p_email or lower(trim(cc_email)) = p_email)
    and public.has_portal(clients)
$$;

create function invitations_at(p_email text) returns setof accountant_links
  language sql stable set search_path = '' as $$
  select * from public.accountant_links where lower(trim(accountant_email)) = p_email and revoked_at is null
$$;

/**
 * The businesses that the page may show the reader at this address. Each comes only once, though thousands of
 * clients can share an address.
 */
create function businesses_at(p_email text, p_page text) returns setof profiles
  language sql stable set search_path = '' as $$
  select * from public.profiles where id in (
    select user_id from public.clients_at(p_email) where p_page = 'portal'
    union select user_id from public.invitations_at(p_email) where p_page = 'accountant')
$$;

/**
 * Counts a sign-in link against the hourly limit of one of the businesses that the page may show the reader
 * at this e-mail address. Returns null if all these businesses have reached their limit.
 *
 * Anybody can make up clients, and mails to them would spoil the reputation of our sending address. So a new
 * business can have as many links in an hour as it may send mails in a day. Any other can have 5,000.
 */
create function count_site_link(p_email text, p_page text) returns uuid
  language sql set search_path = '' as $$
  select hit from public.businesses_at(p_email, p_page) business, public.count_hit(
    'site_links', concat_ws(' ', p_page, business.id), coalesce(private.most_a_day(business.id), 5000), 60) hit
  where hit is not null limit 1
$$;

/**
 * Mails a link to the address, if its reader may open the page. The caller is a stranger. Neither the answer
 * nor its timing may tell them whether we know the address, so a link is stored for any address. For an
 * unknown one, the link has already expired.
 *
 * Other links can wait up to a day to be mailed, and then work for half an hour.
 */
create function ask_site_link(p_email text, p_page text, p_language text) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  insert into public.site_keys (email, kind, page, language, expires_at)
    select p_email, 'link', p_page, p_language, now() + case when is_known then interval '1 day' else '0' end
    from (select case p_page when 'portal' then exists (select from public.clients_at(p_email))
      else exists (select from public.invitations_at(p_email)) end as is_known) found;
  perform private.call_function('send-site-mails');
end $$;

/**
 * Opens a session by a link, and returns the reader's address; null if the link is too old or was used. As
 * the answer may get lost, the link opens the same session again for a minute, unless that was ended.
 */
create function open_site_link(p_hash text, p_session_hash text, p_until timestamptz) returns text
  language plpgsql set search_path = '' as $$
declare
  link public.site_keys;
begin
  select * into link from public.site_keys where hash = p_hash and kind = 'link' and expires_at > now()
    and coalesce(mailed_at, now()) > now() - interval '30 minutes' for update;
  if link.opened_at is not null then
    return (select email from public.site_keys where hash = p_session_hash);
  end if;
  update public.site_keys set opened_at = now(), expires_at = least(expires_at, now() + interval '1 minute')
    where id = link.id;
  insert into public.site_keys (email, kind, hash, expires_at)
    select link.email, 'session', p_session_hash, p_until where link.id is not null;
  return link.email;
end $$;

revoke execute on function has_portal, clients_at, invitations_at, businesses_at, count_site_link, ask_site_link, open_site_link from public, anon, authenticated;
grant execute on function has_portal, clients_at, invitations_at, businesses_at, count_site_link, ask_site_link, open_site_link to service_role;

/** The address at which the caller has signed in on our site; null for everybody else. */
create function private.site_email() returns text
  language sql stable security definer set search_path = '' as $$
  select email from public.site_keys
  where kind = 'session' and expires_at > now() and hash = encode(sha256(convert_to(
    nullif(current_setting('request.headers', true), '')::json ->> 'x-site-session', 'utf8')), 'hex')
$$;

/** The businesses that let the caller read their books, as an accountant. */
create function private.books_of() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select user_id from public.invitations_at(private.site_email())
$$;

/**
 * The invitations that weren't mailed yet. A business that has invited many waits until the next day, as all
 * share our sending address. Invitations that were deleted after they were mailed count towards
 * `p_most_a_day` too.
 */
create function invitations_to_mail(p_most_a_day integer) returns setof accountant_links
  language sql stable set search_path = '' as $$
  select invitation.* from public.accountant_links invitation
  where revoked_at is null and mailed_at is null and private.may_mail(user_id) and p_most_a_day > (
    select coalesce(sum(times), 0) from public.rate_hits
    where kind = 'invitation' and subject = invitation.user_id::text and created_at > now() - interval '1 day')
  order by invited_at limit 100
$$;
revoke execute on function invitations_to_mail from public, anon, authenticated;
grant execute on function invitations_to_mail to service_role;

-- Makes up for calls that were lost, and tries again what failed: somebody is waiting.
select cron.schedule('send-site-mails', '* * * * *', $$
  select private.call_function('send-site-mails')
  where exists (select from public.site_keys where kind = 'link' and mailed_at is null and expires_at > now())
    or exists (select from public.accountant_links where revoked_at is null and mailed_at is null)
$$);
select cron.schedule('forget-site-keys', '39 17 * * *', $$delete from public.site_keys where expires_at < now()$$);
