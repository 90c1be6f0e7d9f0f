-- Clients read on our site what they owe and when somebody comes, and end or begin AutoPay there.

/**
 * Ends AutoPay for the client. Returns false if they had ended it before. The new `used_at` makes
 * `save_payment_authority` ignore a late report of an earlier setup. It has whole seconds, like the
 * processor's times.
 */
create function stop_autopay(p_client_id uuid) returns boolean
  language plpgsql set search_path = '' as $$
begin
  -- Lock the client, as `save_payment_authority` does.
  perform from public.clients where id = p_client_id for no key update;
  update public.setup_links set used_at = date_trunc('second', now())
    where client_id = p_client_id and used_at < date_trunc('second', now());
  update public.payment_authorities set is_paused = true, paused_by = 'client'
    where client_id = p_client_id and mandate_status = 'active' and paused_by is distinct from 'client';
  return found;
end $$;

/**
 * The clients whom our site shows to the reader at this address. Many clients can share an address, such as a
 * landlord's, or one that a business enters for all clients without an address. Only 50 clients are shown. So
 * each business's first client comes before any second one, or a business could hide the clients of others.
 *
 * A business is shown once it has written to the address. Otherwise anybody could show a bill there under
 * another business's name. Some businesses write from their own phone, so links that were opened in the
 * client's browser count too. `p_opened` has the tokens of these links.
 */
create function portal_clients(p_email text, p_opened text[]) returns setof clients
  language sql set search_path = '' as $$
  insert into public.told_addresses (user_id, email)
    select distinct client.user_id, p_email
    from public.clients_at(p_email) client
    where exists (select from public.invoices where client_id = client.id and share_token = any (p_opened))
      or exists (select from public.setup_links where client_id = client.id and id::text = any (p_opened))
    on conflict do nothing;
  select (client).* from (
    select client, row_number() over (partition by user_id order by name, id) as place
    from public.clients_at(p_email) client join public.told_addresses told using (user_id)
    where told.email = p_email
  ) ranked order by place, (client).name limit 50
$$;

/**
 * Whether the client has probably heard of the invoice. An invoice with the status "sent" may still wait to be
 * sent, or have reached nobody. If its charge has failed, the client may have heard of it from their bank, and
 * can pay it here.
 */
create function private.is_with_client(invoice public.invoices) returns boolean
  language sql stable set search_path = '' as $$
  select invoice.last_sent_at is not null or invoice.status <> 'sent'
    or invoice.sent_via is distinct from 'none'
      and not exists (select from public.invoices_to_collect where invoice_id = invoice.id)
$$;

/**
 * For each of these clients: what they owe, the first due first; what they have paid, the newest first; and
 * the quotes that they haven't accepted. An invoice that was cancelled while they paid it counts as owed, as
 * the payment still has to be sorted out. For many clients, fewer paid invoices are returned for each, to
 * save computing time.
 */
create function documents_of_clients(p_client_ids uuid[]) returns setof invoices
  language sql stable set search_path = '' as $$
  select document.* from unnest(p_client_ids) client, lateral (
    (select * from public.invoices
      where client_id = client and type = 'invoice' and (
          status = any (private.resendable_invoice_statuses()) and total_amount > 0 and private.is_with_client(invoices)
          or status = 'void' and exists (
            select from public.card_payments where invoice_id = invoices.id and is_unmatched))
      order by due_date, created_at limit 100)
    union all
    (select * from public.invoices
      where client_id = client and type = 'invoice' and status = any (private.paid_invoice_statuses())
      order by coalesce(paid_at, created_at) desc limit 5000 / greatest(cardinality(p_client_ids), 10))
    union all
    (select * from public.invoices
      where client_id = client and type = 'quote' and status = 'sent' and accepted_at is null
        and private.is_with_client(invoices)
      order by created_at desc limit 20)
  ) document
  -- A season can't be accepted any more once its first day is over.
  where document.type <> 'quote' or document.quote_meta ->> 'type' is distinct from 'seasonal'
    or coalesce((private.offered_season(document)).start_date >= private.today_of(document.user_id), true)
$$;

/**
 * The next visits of each of these clients, with what a booking notice would say. Long texts are cut.
 * Otherwise one business could make the answer too large, and keep its clients from seeing what other
 * businesses tell them.
 */
create function visits_to_clients(p_client_ids uuid[])
  returns table (id uuid, client_id uuid, scheduled_date date, fixed_start_time text, told_arrival text,
    service_type text, address text)
  language sql stable set search_path = '' as $$
  select job.id, client.id, job.scheduled_date, left(job.fixed_start_time, 300), private.told_arrival(job),
    left(job.service_type, 300),
    left(coalesce(nullif(trim(job.location_address), ''), property.address_text, client.address_text), 300)
  from public.clients client
  cross join lateral (
    select * from public.jobs
    where jobs.client_id = client.id and status = 'pending' and not archived
      and scheduled_date >= private.today_of(client.user_id)
    order by scheduled_date, sort_order, jobs.id limit 60
  ) job
  left join public.client_properties property on property.id = job.property_id
  where client.id = any (p_client_ids)
  order by job.scheduled_date, job.sort_order, job.id
$$;

revoke execute on function stop_autopay, portal_clients, documents_of_clients, visits_to_clients from public, anon, authenticated;
grant execute on function stop_autopay, portal_clients, documents_of_clients, visits_to_clients to service_role;
