/** The e-mails to a client, newest first. Row security would answer crew and strangers with an empty history. */
create function client_email_history(p_client uuid, p_limit integer) returns setof email_queue
  language plpgsql stable set search_path = '' as $$
begin
  perform private.require(exists (
    select from public.clients where id = p_client and user_id = any (array(select private.staff_of()))));
  return query
    select * from public.email_queue where client_id = p_client
    order by coalesce(sent_at, created_at) desc limit p_limit;
end $$;
