-- Each e-mail in a business's own words has a link to unsubscribe from such e-mails of this business.
create table unsubscribe_links (
  -- The token in the link. It never expires, as people come back to old mails.
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  -- In lower case. The table names no client, as clients can be archived, get another address or share one.
  email text not null,
  -- Since when the reader wants no more such mails
  stopped_at timestamptz,
  unique (user_id, email)
);
-- Without a policy, only the server reaches this table. A member who knew the token could undo the client's
-- choice.
select private.protect('unsubscribe_links');

create function private.unsubscribed_addresses(business uuid) returns setof text
  language sql stable security definer set search_path = '' as $$
  select email from public.unsubscribe_links where user_id = business and stopped_at is not null
$$;

/** Clients of a business who want no e-mails in its own words. Callers get only those that they may read. */
create function unsubscribed_clients(p_business_id uuid) returns setof clients
  language sql stable set search_path = '' as $$
  select * from public.clients
  where user_id = p_business_id
    and lower(trim(email)) = any (array(select private.unsubscribed_addresses(p_business_id)))
$$;

/**
 * Stores whether a link's reader has unsubscribed. If so, cancels the waiting e-mails in the business's own
 * words, except about visits.
 */
create function set_unsubscribed(p_link_id uuid, p_is_unsubscribed boolean) returns void
  language plpgsql set search_path = '' as $$
declare
  link public.unsubscribe_links;
begin
  -- Locks the link, as `queue_own_words_mails` does, so that mails which were queued at this moment are
  -- cancelled too.
  update public.unsubscribe_links set stopped_at = case when p_is_unsubscribed then coalesce(stopped_at, now()) end
    where id = p_link_id returning * into link;
  update public.email_queue set status = 'unsubscribed'
    where merchant_id = link.user_id and lower(recipient) = link.email and status = 'pending' and kind = 'letter'
      and p_is_unsubscribed;
end $$;

revoke execute on function set_unsubscribed from public, anon, authenticated;
grant execute on function set_unsubscribed to service_role;
