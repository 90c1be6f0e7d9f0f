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
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on user_services (user_id);

select private.protect('user_services',
  '{
    id, user_id, service_name, default_frequency, unit, service_breakdown_notes, default_price, duration_minutes,
    is_one_off, is_unit_billing, is_high_volume, unit_line_items_template}');
create policy "members read" on user_services for select
  using (user_id = any (array(select private.member_of())));
create policy "owner writes" on user_services using (user_id = any (array(select private.owner_of())));

create trigger user_services_version before update on user_services
  for each row execute function private.set_version();

/**
 * What the visit's invoice says about the work: the description of the service, without remarks for the crew.
 * The booking writes it at the beginning of the visit's notes. Notes aren't copied to the later visits of a
 * series: their description comes from an earlier visit with the same work. The app selects this like a column.
 */
create function work_description(job jobs) returns text
  language sql stable set search_path = '' as $$
  select service_breakdown_notes
  from public.user_services service, (select job.* union all select * from private.visits_before(job.id)) visit
  where service.user_id = job.user_id and is_unit_billing and service_breakdown_notes <> ''
    and visit.service_type is not distinct from job.service_type
    and starts_with(trim(visit.notes), service_breakdown_notes)
  order by visit.id = job.id desc, length(service_breakdown_notes) desc limit 1
$$;

/** Whether the visit has the price of its series' template, and not a price of its own. */
create function private.has_template_price(visit public.jobs) returns boolean
  language sql immutable
  return private.lines_of_template(visit.recurring_items) is not null
    and visit.price = (private.visit_like(visit, visit.visit_number)).price;

/** The visit's price, without the extras if it is the price of the template. */
create function private.price_without_extras(visit public.jobs) returns numeric
  language sql immutable
  return case when private.has_template_price(visit)
    then round(private.number_of(visit.recurring_items -> 'base' ->> 'price'), 2) else visit.price end;

/**
 * Whether the visit belongs to a series at the service's old price, and can get the new price. A visit keeps
 * the old price if the client's prepaid visits cover that, but not the new price: otherwise the client would
 * be billed again. Visits of a season keep the agreed price.
 */
create function private.has_service_price(visit public.jobs, service text, old_price numeric, new_price numeric)
  returns boolean
  -- The high `cost` makes queries check this after all quick conditions.
  language plpgsql stable cost 10000 set search_path = '' as $$
begin
  return private.service_key(visit.service_type) = private.service_key(service)
    and visit.frequency is not null and visit.seasonal_plan_id is null
    and private.price_without_extras(visit) = old_price
    -- If the line has a quantity, its price may be for several units.
    and private.number_of(private.lines_of(visit) #>> '{0, quantity}') in (0, 1)
    -- If the client's prepaid visits cover the old price, but not the new one, the visit keeps the old price.
    -- Check this for the visit's price with its extras, and also without them, as other visits of the series
    -- may have none.
    and not exists (
      select from public.prepaid_balances, unnest(array[old_price, visit.price]) covered
      where user_id = visit.user_id and client_id = visit.client_id
        and private.service_key(service_type) = private.service_key(service)
        and status = 'active' and price_per_visit_cents >= covered * 100
        and price_per_visit_cents < (covered - old_price + new_price) * 100);
end $$;

create function private.may_come(visit public.jobs) returns boolean
  language sql stable
  return visit.status = 'pending'
    or visit.status = 'skipped' and visit.scheduled_date >= private.today_of(visit.user_id);

/**
 * The visits that can get a service's new price, as they aren't invoiced or paid yet. Deleted visits are
 * included, as later ones may be booked with their values.
 */
create function private.series_at_price(business uuid, service text, old_price numeric, new_price numeric)
  returns setof public.jobs
  language plpgsql stable set search_path = '' as $$
begin
  return query
    select * from public.jobs visit
    where user_id = business and private.may_come(visit) and payment_status in ('unpaid', 'no_invoice')
      and private.has_service_price(visit, service, old_price, new_price);
end $$;

/** The visits of `series_at_price` that are still to be done. */
create function visits_at_service_price(p_service_name text, p_old_price numeric, p_new_price numeric)
  returns setof jobs
  language plpgsql stable security definer set search_path = '' as $$
declare
  business public.profiles := private.require_owner();
begin
  return query
    select * from private.series_at_price(business.id, p_service_name, p_old_price, p_new_price)
    where not archived and status = 'pending';
end $$;

/** The visit with the service's new price, if it has the old one. */
create function private.with_service_price(visit public.jobs, service text, old_price numeric, new_price numeric)
  returns public.jobs
  language plpgsql stable set search_path = '' as $$
declare
  lines jsonb := private.lines_of(visit);
begin
  if not private.has_service_price(visit, service, old_price, new_price) then
    return visit;
  end if;
  -- Change the template too, as later visits are booked by it. Phones compare it as text, and `jsonb_set`
  -- would change the order of its keys.
  if private.has_template_price(visit) then
    visit.recurring_items := json_build_object(
      'base', (visit.recurring_items -> 'base')::jsonb || jsonb_build_object('price', new_price),
      'items', visit.recurring_items -> 'items');
  end if;
  return private.with_lines(visit, jsonb_set(lines, '{0, price}',
    to_jsonb(private.number_of(lines #>> '{0, price}') - old_price + new_price)));
end $$;

/**
 * Gives the visits of `visits_at_service_price` the new price, with their series, and returns them. If the
 * app changed these visits itself, the later ones of their series would keep the old price.
 */
create function change_service_price(p_service_name text, p_old_price numeric, p_new_price numeric)
  returns setof jobs
  language plpgsql security definer set search_path = ''
  -- The app waits this long. 10,000 visits may need more time than members' requests usually get.
  set statement_timeout = '15s' as $$
declare
  business public.profiles := private.require_owner();
begin
  perform private.lock_series(business.id);
  return query
    with changed as (
      update public.jobs visit
      set (price, extra_items, unit_line_items, recurring_items, agreed) = (
        select price, extra_items, unit_line_items, recurring_items,
          case when visit.agreed is not null then private.agreed_beside(own, private.with_service_price(
            json_populate_record(visit, visit.agreed), p_service_name, p_old_price, p_new_price)) end
        from private.with_service_price(visit, p_service_name, p_old_price, p_new_price) own)
      from private.series_at_price(business.id, p_service_name, p_old_price, p_new_price) found
      where visit.id = found.id
        -- The visits may have been changed a moment ago.
        and visit.price = found.price and visit.status = found.status
      returning visit.*)
    select * from changed where not archived and status = 'pending';
  -- Visits that are invoiced, or have a price of their own, keep it. But their series get the new price, at
  -- which later visits are booked.
  update public.jobs visit
    set (recurring_items, agreed) = (
      select own.recurring_items, private.agreed_beside(own, series)
      from private.with_service_price(
          json_populate_record(visit, visit.agreed), p_service_name, p_old_price, p_new_price) series,
        private.with_columns(visit, series,
          case when (visit.agreed::jsonb ? 'recurring_items') is not true then '{recurring_items}'::text[] end) own)
    where user_id = business.id and private.may_come(visit)
      and private.has_service_price(json_populate_record(visit, agreed), p_service_name, p_old_price, p_new_price);
end $$;
