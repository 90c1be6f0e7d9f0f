-- When a visit changes for all that follow, the app has the later ones taken off and booked anew. Those that
-- keep their day are the same visits as before: with their notes and photos, and not with one that was deleted.

/**
 * The visits that were taken off so that their series is renewed from the visit `source_id`. `version` is their
 * `updated_at` from before.
 */
create table if not exists private.swept_visits (
  visit_id uuid primary key references public.jobs on delete cascade deferrable,
  source_id uuid not null references public.jobs on delete cascade deferrable,
  version timestamptz not null
);
create index if not exists swept_visits_source_id_idx on private.swept_visits (source_id);

/** As before, and later visits that keep their place in the series are remembered. */
create or replace function sweep_recurrence_future(p_job_id uuid, p_from_date date, p_inclusive boolean,
    p_detach_survivors boolean, p_inherit_template boolean)
  returns json
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs := private.visit_to_change(p_job_id);
  result record;
begin
  perform private.require(visit.id is not null);
  if visit.archived or visit.status <> 'pending' then
    return json_build_object('refused', true, 'reason', 'not_pending', 'swept', '[]'::json,
      'detached', '[]'::json, 'other_lineage_remaining', 0);
  end if;
  if not p_detach_survivors then
    insert into private.swept_visits
      select id, visit.id, updated_at
        from private.visits_after(visit.id) later where private.is_untouched(later)
      on conflict (visit_id) do update set source_id = excluded.source_id, version = excluded.version;
  end if;
  select * into result
    from private.sweep_visits(visit, p_from_date - p_inclusive::integer, p_detach_survivors);
  return json_build_object('refused', false, 'reason', null, 'swept', result.swept, 'detached', result.detached,
    'other_lineage_remaining', private.visits_of_other_series(visit, p_from_date));
end $$;

/**
 * Books the visits after this one that are missing, up to so many days from today, and at least one: a
 * quarterly series would end otherwise. Done again, it adds nothing.
 *
 * Days before today are left out, but for the last of them: after the winter, one tap on "Done" would book
 * all the weeks in which nobody mowed. `from_the_start` counts them all: visits of a series that began on a
 * phone without a network may be done already, and come right after.
 */
create or replace function private.grow_series(visit_id uuid, days_ahead integer default 56,
    from_the_start boolean default false)
  returns void
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs;
  following public.jobs;
  -- What new visits are like: the last visit that nobody touched, as people change a series from a visit on.
  pattern public.jobs;
  added public.jobs;
  content record;
  season_visits integer;
  today date;
  day date;
  step integer;
  number integer;
  has_next boolean := false;
  swept record;
  passed uuid[] := array[visit_id];
begin
  perform private.lock_series(user_id) from public.jobs where id = visit_id;
  select * into visit from public.jobs where id = visit_id;
  pattern := visit;
  today := private.today_of(visit.user_id);
  -- A visit that was kept when the others were swept waits for its place in the series.
  if visit.archived or exists (select from public.jobs where id = visit.recurrence_source_id and archived) then
    return;
  end if;
  -- Locked, so that a client who is being archived gets no visits after theirs were taken off.
  perform from public.clients where id = visit.client_id and not archived for share;
  if not found then
    return;
  end if;
  if visit.seasonal_plan_id is not null then
    select total_visits into season_visits from public.seasonal_plans
      where id = visit.seasonal_plan_id and billing_status <> 'cancelled';
    if not found then
      return;
    end if;
  end if;

  loop
    select * into following from public.jobs where user_id = visit.user_id and recurrence_source_id = visit.id;
    if found then
      -- Members may write the links, and could close them to a ring.
      exit when following.id = any (passed);
      passed := passed || following.id;
      visit := following;
      has_next := has_next or visit.status = 'pending';
      if private.is_untouched(visit) then
        pattern := visit;
      end if;
      continue;
    end if;

    step := private.frequency_days(visit.frequency);
    day := visit.recurrence_anchor_date + step;
    number := coalesce(visit.visit_number, 1) + 1;
    select s.*, j.recurrence_anchor_date into swept
      from private.swept_visits s join public.jobs j on j.id = s.visit_id
      where s.source_id = any (passed) and j.archived and j.status = 'pending'
        and j.recurrence_anchor_date > visit.recurrence_anchor_date
      order by j.recurrence_anchor_date
      limit 1;
    if found then
      -- Deleted visits in between still count.
      number := number + greatest(0, round((swept.recurrence_anchor_date - day) / step::numeric));
      day := swept.recurrence_anchor_date;
      select * into pattern from public.jobs where id = swept.source_id;
    elsif day < today and season_visits is null and not from_the_start then
      day := day + (today - day) / step * step;
    end if;
    -- Visits with work or money stay when their series moves. The client needs no second one on their day.
    while swept.visit_id is null and exists (select from public.jobs j
        where client_id = visit.client_id and scheduled_date = day and not archived
          and service_type is not distinct from visit.service_type
          and property_id is not distinct from visit.property_id and not private.is_untouched(j)) loop
      day := day + step;
      number := number + 1;
    end loop;
    exit when day is null
      or day > today + days_ahead and has_next and swept.visit_id is null
      or day > visit.end_on_date
      or number > visit.end_after_visits
      or number > season_visits;

    select * into content from private.visit_of_template(pattern.recurring_items, number);
    if not found then
      select pattern.price, pattern.duration_minutes, pattern.extra_items into content;
      pattern.recurring_items := null;
    end if;
    if swept.visit_id is not null then
      update public.jobs
        set archived = false, recurrence_source_id = visit.id, visit_number = number,
          end_on_date = visit.end_on_date, end_after_visits = visit.end_after_visits,
          property_id = pattern.property_id, location_address = pattern.location_address, lat = pattern.lat,
          lng = pattern.lng, service_type = pattern.service_type, price = content.price,
          duration_minutes = content.duration_minutes, extra_items = content.extra_items,
          unit_line_items = pattern.unit_line_items, recurring_items = pattern.recurring_items,
          fixed_start_time = pattern.fixed_start_time, assigned_to = pattern.assigned_to,
          helper_id = pattern.helper_id, pass_fees_to_client = pattern.pass_fees_to_client,
          -- A phone may have a change of it waiting.
          updated_at = swept.version
        where id = swept.visit_id;
      continue;
    end if;
    insert into public.jobs (user_id, client_id, property_id, service_type, location_address, lat, lng, price,
        duration_minutes, sort_order, scheduled_date, fixed_start_time, assigned_to, helper_id, frequency,
        recurrence_source_id, recurrence_anchor_date, end_on_date, end_after_visits, visit_number,
        recurring_items, seasonal_plan_id, pass_fees_to_client, unit_line_items, extra_items)
      values (pattern.user_id, pattern.client_id, pattern.property_id, pattern.service_type,
        pattern.location_address, pattern.lat, pattern.lng, content.price, content.duration_minutes,
        greatest(pattern.sort_order, 1), day, pattern.fixed_start_time, pattern.assigned_to, pattern.helper_id,
        visit.frequency, visit.id, day, visit.end_on_date, visit.end_after_visits, number,
        pattern.recurring_items, pattern.seasonal_plan_id, pattern.pass_fees_to_client, pattern.unit_line_items,
        content.extra_items)
      -- A phone may have sent this visit in the meantime. It is met in the next round.
      on conflict (user_id, recurrence_source_id) do nothing
      returning * into added;
    if found then
      has_next := true;
      visit := added;
      pattern := added;
    end if;
  end loop;
end $$;

/** Makes the series longer; `p_anchor_date` is the day from which its rhythm goes on. */
create or replace function ensure_job_recurrence_horizon(p_job_id uuid, p_horizon_days integer,
    p_anchor_date date default null)
  returns void
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs := private.visit_to_change(p_job_id);
begin
  perform private.require(visit.id is not null);
  if p_anchor_date is not null then
    -- In the new rhythm they have other days.
    delete from private.swept_visits where source_id = visit.id;
    perform private.hold_versions(true);
    update public.jobs set recurrence_anchor_date = p_anchor_date where id = visit.id;
    perform private.hold_versions(false);
  end if;
  perform private.grow_series(visit.id, p_horizon_days, from_the_start => p_anchor_date is not null);
  delete from private.swept_visits where source_id = visit.id;
end $$;
