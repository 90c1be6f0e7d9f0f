-- The services that a business offers, with what each usually costs and takes
create table user_services (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  service_name text not null,
  default_frequency text,
  unit text,
  service_breakdown_notes text,
  default_price numeric,
  duration_minutes integer,
  is_one_off boolean not null default false,
  is_unit_billing boolean not null default false,
  is_high_volume boolean not null default false,
  unit_line_items_template json,
  created_at timestamptz not null default now()
);
create index on user_services (user_id);

alter table user_services enable row level security;
create policy "members read" on user_services for select
  using (user_id = any (array(select private.member_of())));
create policy "owner writes" on user_services using (user_id = any (array(select private.owner_of())));

/**
 * The visits to which a service's new price can be carried over: those booked in series at the old one that aren't paid
 * yet. Where a client has a prepaid balance that would no longer cover them, they keep their price: else the client
 * would be billed for them again.
 */
create function visits_at_service_price(p_service_name text, p_old_price numeric, p_new_price numeric)
  returns setof jobs
  language plpgsql stable security definer set search_path = '' as $$
declare
  business public.profiles := private.require_owner();
begin
  return query
    select * from public.jobs visit
    where user_id = business.id and service_type = p_service_name and price = p_old_price
      and status = 'pending' and not archived and frequency is not null
      and payment_status in ('unpaid', 'invoiced', 'failed', 'no_invoice')
      -- Their price follows from quantities, by which they are invoiced.
      and unit_line_items::jsonb -> 0 is null
      and not exists (
        select from public.prepaid_balances
        where user_id = business.id and client_id = visit.client_id and service_type = p_service_name
          and status = 'active' and price_per_visit_cents >= p_old_price * 100
          and price_per_visit_cents < p_new_price * 100);
end $$;

/**
 * The owner gives a service another price, and `visits_at_service_price` follow. Returns them.
 *
 * If the app wrote them, each series would first get one more visit at the old price (`book_next_before_change`),
 * and all later visits copy the last one.
 */
create function change_service_price(p_service_name text, p_old_price numeric, p_new_price numeric)
  returns setof jobs
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_owner();
  return query
    update public.jobs set price = p_new_price
    where id in (select id from public.visits_at_service_price(p_service_name, p_old_price, p_new_price))
      -- They may have been changed a moment ago.
      and price = p_old_price and status = 'pending'
    returning *;
end $$;
