-- Visits that a client has paid ahead.
--
-- Completing a job doesn't use a prepaid visit by itself: crew can't reopen a prepaid job, so they couldn't
-- undo a mistaken "Done".

-- One row for each item with prepaid visits on a paid invoice
create table prepaid_balances (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  invoice_id uuid,
  service_type text,
  status text not null default 'active' check (status in ('active', 'used_up')),
  price_per_visit_cents integer,
  total_visits integer not null,
  used_visits integer not null default 0,
  item_index integer not null default 0,
  created_at timestamptz not null default now(),
  unique (invoice_id, item_index),
  unique (id, user_id),
  constraint prepaid_balances_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable,
  constraint prepaid_balances_invoice_id_fkey
    foreign key (invoice_id, user_id) references invoices (id, user_id) deferrable
);
create index on prepaid_balances (user_id, status);
create index on prepaid_balances (client_id);

create table prepaid_uses (
  user_id uuid not null references profiles on delete cascade deferrable,
  job_id uuid primary key,
  balance_id uuid not null,
  visit_num integer not null,
  constraint prepaid_uses_job_id_fkey
    foreign key (job_id, user_id) references jobs (id, user_id) deferrable,
  constraint prepaid_uses_balance_id_fkey
    foreign key (balance_id, user_id) references prepaid_balances (id, user_id) deferrable
);
create index on prepaid_uses (user_id);
create index on prepaid_uses (balance_id);

select private.protect('prepaid_balances');
create policy "staff read" on prepaid_balances for select
  using (user_id = any (array(select private.staff_of())));

select private.protect('prepaid_uses');

create function private.has_own_draft(job public.jobs) returns boolean
  language sql stable set search_path = '' as $$
  select exists (
    select from public.invoices draft
    where id = job.invoice_id and private.is_unsent_draft(draft) and private.bills_only(draft, job.id))
$$;

/**
 * Pays a job from the oldest balance that covers it, if there is one. A draft for the job becomes void, as it
 * would ask the client to pay again. The caller has locked the job and its invoice.
 */
create function private.use_prepaid_visit(job public.jobs) returns void
  language plpgsql set search_path = '' as $$
declare
  balance public.prepaid_balances;
begin
  -- Visits of a season are paid by its bills, and a visit to prepare a quote is free.
  if job.archived or job.status not in ('pending', 'completed') or job.payment_status <> 'unpaid'
    or num_nonnulls(job.bill_to_invoice_id, job.seasonal_plan_id, job.quote_visit_id) > 0
    or job.invoice_id is not null and not private.has_own_draft(job) then
    return;
  end if;
  select * into balance from public.prepaid_balances
    where user_id = job.user_id and client_id = job.client_id and status = 'active'
      and used_visits < total_visits
      and private.service_key(service_type) is not distinct from private.service_key(job.service_type)
      and (price_per_visit_cents is null or price_per_visit_cents >= job.price * 100)
    order by created_at, item_index, id
    limit 1 for no key update;
  if not found then
    return;
  end if;
  update public.prepaid_balances
    set used_visits = used_visits + 1,
      status = case when used_visits + 1 < total_visits then 'active' else 'used_up' end
    where id = balance.id;
  insert into public.prepaid_uses (user_id, job_id, balance_id, visit_num)
    values (job.user_id, job.id, balance.id, balance.used_visits + 1);
  update public.jobs set payment_status = 'prepaid', invoice_id = null where id = job.id;
  update public.invoices set status = 'void' where id = job.invoice_id;
end $$;

/**
 * Uses a prepaid visit for a job, if one covers it. A repeated call returns the same. The client, price and
 * service come from the stored job, as the phone's may be old.
 */
create function consume_prepaid_visit(p_user_id uuid, p_client_id uuid, p_job_id uuid,
    p_job_price_cents integer, p_service_type text)
  returns json
  language plpgsql security definer set search_path = '' as $$
declare
  job public.jobs;
begin
  perform private.require(p_user_id = any (array(select private.staff_of())));
  -- Lock the invoice before its job, as everywhere.
  perform from public.invoices
    where id = (select invoice_id from public.jobs where id = p_job_id and user_id = p_user_id) for no key update;
  select * into job from public.jobs where id = p_job_id and user_id = p_user_id for no key update;
  if found then
    perform private.use_prepaid_visit(job);
  end if;
  return coalesce(
    (select json_build_object('consumed', true, 'visit_num', u.visit_num, 'total_visits', b.total_visits)
      from public.prepaid_uses u join public.prepaid_balances b on b.id = u.balance_id
      where u.job_id = job.id),
    json_build_object('consumed', false));
end $$;

/**
 * When a job is no longer prepaid, the client gets the prepaid visit back. They don't if the invoice on which
 * they paid ahead was fully refunded, or isn't paid any more. For seasons, `private.count_season_visit` does
 * this.
 */
create function private.return_prepaid_visit() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  used_id uuid;
  is_closed boolean;
begin
  delete from public.prepaid_uses where job_id = new.id returning balance_id into used_id;
  is_closed := exists (
    select from public.prepaid_balances balance join public.invoices invoice on invoice.id = balance.invoice_id
    where balance.id = used_id and (invoice.refund_type = 'full' or invoice.status not in ('paid', 'disputed')));
  update public.prepaid_balances
    set used_visits = used_visits - 1, total_visits = total_visits - is_closed::integer,
      status = case when is_closed then 'used_up' else 'active' end
    where id = used_id;
  return null;
end $$;
create trigger jobs_prepaid_return after update on jobs
  for each row when (old.payment_status = 'prepaid' and new.payment_status <> 'prepaid')
  execute function private.return_prepaid_visit();

/**
 * Makes a prepaid job unpaid, and gives the client the prepaid visit back. If the job hadn't used a prepaid
 * visit, returns a `warning`, which the app shows.
 */
create function unconsume_prepaid_visit(p_job_id uuid, p_user_id uuid) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  job public.jobs;
  is_counted boolean;
begin
  perform private.require(p_user_id = any (array(select private.staff_of())));
  select * into job from public.jobs
    where id = p_job_id and user_id = p_user_id and payment_status = 'prepaid'
    for no key update;
  if not found then
    return '{}';
  end if;
  is_counted := job.seasonal_plan_id is not null
    or exists (select from public.prepaid_uses where job_id = job.id);
  update public.jobs set payment_status = 'unpaid' where id = job.id;
  if is_counted then
    return '{}';
  end if;
  return json_build_object('warning', case (select language from public.profiles where id = auth.uid())
    when 'es' then 'Esta visita no salió de ningún saldo prepagado, así que no se devolvió ninguna.'
    else 'This visit was not taken from a prepaid balance, so none was given back.' end);
end $$;

/** When a client's invoice is paid, by whatever means, opens a balance for each item with prepaid visits. */
create function private.open_prepaid_balances() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  -- Phones write the items. An item that can't be read must not keep the payment from being recorded.
  insert into public.prepaid_balances as balance
      (user_id, client_id, invoice_id, item_index, total_visits, price_per_visit_cents, service_type)
    select new.user_id, new.client_id, new.id, place - 1, (item ->> 'prepaid_visits')::integer,
      round(substring(item ->> 'price_per_visit' from '^[0-9]{1,7}(?:\.[0-9]+)?$')::numeric * 100),
      coalesce(item ->> 'service_type',
        (select service_type from public.jobs where invoice_id = new.id and not archived order by created_at limit 1))
    from json_array_elements(new.items) with ordinality items (item, place)
    where item ->> 'prepaid_visits' ~ '^[1-9][0-9]{0,3}$'
    on conflict (invoice_id, item_index) do update set
      total_visits = excluded.total_visits, price_per_visit_cents = excluded.price_per_visit_cents,
      status = case when balance.used_visits < excluded.total_visits then 'active' else 'used_up' end;
  return null;
end $$;
create trigger invoices_prepaid_open after update of status on invoices
  for each row
  when (new.status = 'paid' and old.status <> 'paid' and new.client_id is not null and json_typeof(new.items) = 'array')
  execute function private.open_prepaid_balances();

/** Removes the unused prepaid visits of an invoice that is no longer paid. Used visits stay counted. */
create function private.close_prepaid_balances() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  delete from public.prepaid_balances where invoice_id = new.id and used_visits = 0;
  update public.prepaid_balances set status = 'used_up', total_visits = used_visits where invoice_id = new.id;
  return null;
end $$;
create trigger invoices_prepaid_close after update of status on invoices
  for each row when (private.is_reopened(old.status, new.status))
  execute function private.close_prepaid_balances();
