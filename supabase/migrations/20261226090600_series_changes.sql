/** The visits after this one, in the order of the series. */
create function private.visits_after(visit_id uuid) returns setof public.jobs
  language sql stable set search_path = '' as $$
  with recursive later (id, user_id, place) as (
    select id, user_id, 0 from public.jobs where id = visit_id
    union all
    select j.id, j.user_id, place + 1
    from later join public.jobs j on j.user_id = later.user_id and j.recurrence_source_id = later.id
  ) cycle id set is_ring using path
  select j.* from later join public.jobs j using (id) where place > 0 and not is_ring order by place
$$;

/**
 * Takes the untouched visits that lie after the day out of the series that follows this visit. The others are
 * kept, or become single visits: with their frequency they would begin a second series.
 *
 * A swept visit with a note or photos is marked, so that `grow_series` can hand them to the visit that replaces
 * it. That happens in a later request, or weeks later if its day lies beyond the horizon.
 */
create function private.sweep_visits(visit public.jobs, from_date date, detach_all boolean)
  returns table (swept uuid[], kept uuid[], detached uuid[])
  language plpgsql set search_path = '' as $$
begin
  kept := array(select id from private.visits_after(visit.id));
  update public.jobs set swept_from_id = visit.id where user_id = visit.user_id and swept_from_id = any (kept);
  with gone as (
    update public.jobs j
    set archived = true,
      swept_from_id = case when notes <> '' or exists (select from public.job_photos where job_id = j.id)
        then visit.id end
    where id = any (kept) and scheduled_date > from_date and private.is_untouched(j)
    returning id
  )
  select array(select id from gone) into swept;

  perform private.hold_versions(true);
  with singles as (
    update public.jobs set recurrence_source_id = null, frequency = null
    where id = any (kept) and not archived
      -- The series has passed the day of one that was moved forward.
      and (detach_all or recurrence_anchor_date <= visit.recurrence_anchor_date)
    returning id
  )
  select array(select id from singles) into detached;
  perform private.hold_versions(false);

  kept := array(select id from unnest(kept) with ordinality later (id, place)
    where id <> all (swept || detached) order by place);
  return next;
end $$;

/**
 * What the later visit is like once these columns of `visit` have changed for the series. What else is special about
 * `visit` is for its day alone. Null stands for all columns.
 */
create function private.with_changes(later public.jobs, visit public.jobs, changed text[]) returns public.jobs
  language plpgsql stable set search_path = '' as $$
begin
  if changed is null then
    return visit;
  end if;
  -- The later visits' prices, lengths and extras come from the former template.
  if 'recurring_items' = any (changed) then
    changed := changed || '{price, duration_minutes, extra_items, unit_line_items}';
  end if;
  return json_populate_record(later, (
    select json_object_agg(key, value) from json_each(row_to_json(visit))
    where key = any (changed || 'visit_number'::text)));
end $$;

/** A later visit that is like most of them: some may have been changed alone. */
create function private.usual_visit(visit_id uuid) returns public.jobs
  language sql stable set search_path = '' as $$
  select later from private.visits_after(visit_id) later
  where private.is_untouched(later) and later.frequency is not null
  order by count(*) over (partition by service_type, price, duration_minutes, property_id, assigned_to, helper_id) desc,
    recurrence_anchor_date desc
  limit 1
$$;

/**
 * Gives the later visits what has changed of this one, each on its day; single visits and those with work or money get
 * only the series' end. Takes those off that the series no longer reaches, and answers which.
 */
create function private.renew_visits(visit public.jobs, from_date date, changed text[]) returns uuid[]
  language plpgsql set search_path = '' as $$
declare
  step integer := private.frequency_days(visit.frequency);
  last_id uuid := visit.id;
  number integer := coalesce(visit.visit_number, 1);
  previous public.jobs := visit;
  later public.jobs;
  content public.jobs;
  ended uuid[] := '{}';
begin
  for later in select * from private.visits_after(visit.id) loop
    -- Deleted visits in between still count, but not the weeks for which none was booked, as in winter.
    number := number + greatest(1, least(later.visit_number - coalesce(previous.visit_number, 1),
      round((later.recurrence_anchor_date - previous.recurrence_anchor_date) / step::numeric)::integer));
    previous := later;
    content := later;
    if private.is_untouched(later) and later.frequency is not null and later.scheduled_date > from_date then
      content := private.visit_like(visit, number);
      if later.recurrence_anchor_date > visit.end_on_date or content.visit_number > visit.end_after_visits then
        update public.jobs set archived = true where id = later.id;
        ended := ended || later.id;
        continue;
      end if;
      content := private.with_changes(later, content, changed);
    end if;
    perform private.hold_versions(true);
    update public.jobs
      set recurrence_source_id = last_id, end_on_date = visit.end_on_date,
        end_after_visits = visit.end_after_visits, visit_number = content.visit_number,
        property_id = content.property_id, location_address = content.location_address, lat = content.lat,
        lng = content.lng, service_type = content.service_type, price = content.price,
        duration_minutes = content.duration_minutes, extra_items = content.extra_items,
        unit_line_items = content.unit_line_items, recurring_items = content.recurring_items,
        fixed_start_time = content.fixed_start_time, assigned_to = content.assigned_to,
        helper_id = content.helper_id, pass_fees_to_client = content.pass_fees_to_client
      where id = later.id;
    perform private.hold_versions(false);
    last_id := later.id;
  end loop;
  return ended;
end $$;

/** How many visits after that day do the same work for the same client, but belong to another series. */
create function private.visits_of_other_series(visit public.jobs, from_date date) returns integer
  language sql stable set search_path = '' as $$
  select count(*)::integer from public.jobs j
  where client_id = visit.client_id and service_type = visit.service_type and frequency is not null
    and scheduled_date > from_date and id <> visit.id and private.is_untouched(j)
    and id not in (select id from private.visits_after(visit.id))
$$;

/**
 * Clears the way for a series that is built anew from this visit. When `p_detach_survivors` is false, the later
 * visits keep their days and are renewed at once. Sent again, it changes nothing more. `p_changed` names the columns
 * that have changed for the whole series; without it, the later visits become like this one. `p_inherit_template` has
 * no effect: later visits always follow the template of this one.
 */
create function sweep_recurrence_future(p_job_id uuid, p_from_date date, p_inclusive boolean,
    p_detach_survivors boolean, p_inherit_template boolean, p_changed text[] default null)
  returns json
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs := private.visit_to_change(p_job_id);
  after_date date := p_from_date - p_inclusive::integer;
  usual public.jobs := private.usual_visit(p_job_id);
  earlier public.jobs := visit;
  number integer := coalesce(visit.visit_number, 1);
  end_after integer := visit.end_after_visits;
  passed uuid[] := array[p_job_id];
  swept uuid[];
  detached uuid[] := '{}';
begin
  perform private.require(visit.id is not null);
  if visit.archived or visit.status <> 'pending' then
    return json_build_object('refused', true, 'reason', 'not_pending', 'swept', '[]'::json,
      'detached', '[]'::json, 'other_lineage_remaining', 0);
  end if;
  -- A later change from an open visit before this one would else give the series its former end again.
  perform private.hold_versions(true);
  loop
    select * into earlier from public.jobs
      where user_id = visit.user_id and id = earlier.recurrence_source_id and id <> all (passed);
    -- A visit that no longer repeats has no end to pass on.
    exit when not found or visit.frequency is null;
    passed := passed || earlier.id;
    -- With a new end, the count may have begun anew at the visit after this one.
    end_after := end_after + greatest(0, coalesce(earlier.visit_number, 1) + 1 - number);
    number := coalesce(earlier.visit_number, 1);
    update public.jobs set end_on_date = visit.end_on_date, end_after_visits = end_after
      where id = earlier.id and status = 'pending' and frequency is not null;
  end loop;
  perform private.hold_versions(false);
  if p_detach_survivors or private.frequency_days(visit.frequency) is null then
    select s.swept, s.detached into swept, detached
      -- Sent again, it also finds those that it has booked before that date.
      from private.sweep_visits(visit, least(after_date, visit.scheduled_date), detach_all => true) s;
    -- The new visits are booked at once: a later request can't tell any more what the swept ones were like.
    if p_changed is not null and usual.id is not null and visit.frequency is not null then
      perform private.hold_versions(true);
      update public.jobs set recurrence_anchor_date = scheduled_date where id = visit.id;
      perform private.hold_versions(false);
      perform private.grow_series(visit.id, from_the_start => true,
        like_visit => private.with_changes(usual, visit, p_changed));
    end if;
  else
    swept := private.renew_visits(visit, after_date, p_changed);
  end if;
  return json_build_object('refused', false, 'reason', null, 'swept', swept, 'detached', detached,
    'other_lineage_remaining', private.visits_of_other_series(visit, p_from_date));
end $$;

/** The visits before this one in its series. */
create function private.visits_before(visit_id uuid) returns setof public.jobs
  language sql stable set search_path = '' as $$
  with recursive earlier (id, user_id, source_id) as (
    select id, user_id, recurrence_source_id from public.jobs where id = visit_id
    union
    select j.id, j.user_id, j.recurrence_source_id
    from earlier join public.jobs j on j.user_id = earlier.user_id and j.id = earlier.source_id
  )
  select j.* from earlier join public.jobs j using (id) where id <> visit_id
$$;

/** Archives a visit, and all that follow if the series ends here. Else the series closes over the gap. */
create function private.archive_visit(visit public.jobs, ends_series boolean) returns void
  language plpgsql set search_path = '' as $$
declare
  postponed_id uuid;
  next_id uuid;
  kept_ids uuid[] := '{}';
  kept_id uuid;
  last_left public.jobs;
  last_day date;
  last_number integer;
  left_ids uuid[];
begin
  if ends_series then
    -- Earlier visits that were moved behind this one follow it too.
    for postponed_id in select id from private.visits_before(visit.id) earlier
        where scheduled_date > visit.scheduled_date and private.is_untouched(earlier) loop
      perform private.archive_visit(earlier, ends_series => false)
        from public.jobs earlier where id = postponed_id;
    end loop;
    select kept into kept_ids
      from private.sweep_visits(visit, visit.scheduled_date - 1, detach_all => false);
  else
    -- Now, as a series goes on from its last visit.
    perform private.grow_series(visit.id);
    select id into next_id from public.jobs where user_id = visit.user_id and recurrence_source_id = visit.id;
  end if;

  select * into visit from public.jobs where id = visit.id;
  update public.jobs
    set archived = true,
      end_on_date = case when next_id is null then recurrence_anchor_date - 1 else end_on_date end
    where id = visit.id;
  perform private.hold_versions(true);
  if next_id is not null then
    update public.jobs
      set recurrence_source_id = visit.recurrence_source_id,
        -- Or the quote that the series was booked from would ask to be booked again.
        origin_quote_id = coalesce(origin_quote_id, (select id from public.invoices
          where id = visit.origin_quote_id and status = 'sent' and accepted_at is not null))
      where id = next_id;
    update public.jobs set swept_from_id = next_id where user_id = visit.user_id and swept_from_id = visit.id;
  else
    select * into last_left from public.jobs where user_id = visit.user_id and id = visit.recurrence_source_id;
    last_day := coalesce(last_left.recurrence_anchor_date + private.frequency_days(last_left.frequency),
      visit.recurrence_anchor_date) - 1;
    last_number := coalesce(last_left.visit_number, 1);
    foreach kept_id in array kept_ids loop
      update public.jobs set recurrence_source_id = last_left.id where id = kept_id returning * into last_left;
    end loop;
    left_ids := array(select id from private.visits_before(last_left.id)) || last_left.id;
    -- Or visits would come back as soon as the last one left is done, or another changed for all that follow. Those to
    -- come end by their number: by a day, one would be lost when they move later, and one added when they move earlier.
    with numbered as (
      update public.jobs set visit_number = coalesce(visit_number, 1), end_after_visits = last_number
        where id = any (left_ids) and id <> all (kept_ids) and status = 'pending'
          -- Not when the count began anew at one of them: the visits between would be past the end.
          and (
            select count(*) = count(distinct coalesce(visit_number, 1)) and max(coalesce(visit_number, 1)) <= last_number
            from public.jobs where id = any (left_ids) and id <> all (kept_ids) and status = 'pending')
        returning id
    )
    update public.jobs set end_on_date = last_day where id = any (left_ids) and id not in (select id from numbered);
  end if;
  perform private.hold_versions(false);
end $$;

/**
 * Takes one visit off the calendar, or it and all that follow. Sent again, it answers the same, so that the
 * app can still void the invoice.
 */
create function archive_job_with_recurrence_scope(p_job_id uuid, p_sweep_future boolean) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs := private.visit_to_change(p_job_id);
  invoice_status text;
  is_paid boolean := false;
  sweep_refused boolean := false;
begin
  if visit.archived then
    -- A visit that went with its series ends before itself.
    sweep_refused := p_sweep_future and (visit.end_on_date < visit.recurrence_anchor_date) is not true;
  elsif visit.id is not null then
    if exists (select from public.seasonal_plans
        where (id = visit.seasonal_plan_id or root_job_id = visit.id)
          and billing_status in ('active', 'processing')) then
      raise exception 'seasonal_visit_delete_refused';
    end if;
    -- Locked, so that a payment that begins right now is seen.
    select status into invoice_status from public.invoices where id = visit.invoice_id for share;
    is_paid := invoice_status in ('processing', 'paid')
      or visit.payment_status in ('paid', 'prepaid', 'processing', 'refund_pending', 'refunded', 'disputed');
    if is_paid is not true then
      sweep_refused := p_sweep_future and visit.frequency is not null and visit.status <> 'pending';
      perform private.archive_visit(visit, ends_series => p_sweep_future and not sweep_refused);
      visit.archived := true;
    end if;
  end if;
  return json_build_object(
    'archived', coalesce(visit.archived, false),
    'blocked_by_payment', coalesce(is_paid, false),
    'not_found', visit.id is null,
    'sweep_refused', sweep_refused,
    'other_lineage_remaining', case when visit.archived and p_sweep_future and not sweep_refused
      then private.visits_of_other_series(visit, visit.scheduled_date) else 0 end,
    'invoice_id', case when visit.archived then visit.invoice_id end);
end $$;

/** Sets the columns that may change along with a date, and `further` ones. The job editor sends others too. */
create function private.update_visit(visit public.jobs, updates json, further text[] default '{}') returns void
  language plpgsql set search_path = '' as $$
declare
  allowed text[] := further || '{service_type, price, duration_minutes, notes, unit_line_items, extra_items,
    recurring_items, end_after_visits, end_on_date, visit_number, property_id, location_address, lat, lng,
    fixed_start_time, start_time, sort_order, assigned_to, helper_id, confirmation_sent_at, email_status,
    resend_message_id}';
  changes json := (select json_object_agg(key, value) from json_each(updates) where key = any (allowed));
  changed public.jobs := json_populate_record(visit, changes);
  columns text := (select string_agg(quote_ident(key), ', ') from json_object_keys(changes) key);
begin
  if changes is null then
    return;
  end if;
  if exists (select from unnest(array[changed.assigned_to, changed.helper_id]) worker
      where worker is not null and (worker in (visit.assigned_to, visit.helper_id)) is not true
        and not exists (select from public.business_members
          where business_id = visit.user_id and user_id = worker and is_active)) then
    raise exception 'assigned_to or helper_id is not an active member';
  end if;
  execute format(
    'update public.jobs set (%1$s) = (select %1$s from (select ($1).*) changed) where id = ($1).id',
    columns) using changed;
end $$;

/** Why the series can't get another rhythm from this open visit on; null if it can. */
create function private.rhythm_block(visit public.jobs, later public.jobs[]) returns text
  language plpgsql stable set search_path = '' as $$
begin
  return case
    when visit.seasonal_plan_id is not null then 'season_plan'
    when not private.is_untouched(visit) then 'has_work'
    else (
      select case
        when bool_or(status <> 'pending') then 'later_done'
        when bool_or(not private.is_untouched(j)) then 'future_work'
        when bool_or(scheduled_date < visit.scheduled_date) then 'out_of_order'
      end
      from unnest(later) j)
  end;
end $$;

/** Builds the series anew from this visit, on another day and rhythm. Answers the visit's version. */
create function private.restart_series(visit public.jobs, new_date date, new_frequency text, updates json,
    keeps_version boolean default false)
  returns timestamptz
  language plpgsql set search_path = '' as $$
declare
  usual public.jobs := private.usual_visit(visit.id);
begin
  perform private.sweep_visits(visit, visit.scheduled_date - 1, detach_all => false);
  perform private.hold_versions(keeps_version);
  perform private.update_visit(visit, updates);
  update public.jobs
    set scheduled_date = new_date, recurrence_anchor_date = new_date, frequency = new_frequency
    where id = visit.id
    returning * into visit;
  perform private.hold_versions(false);
  perform private.grow_series(visit.id, from_the_start => true, like_visit => case when usual.id is not null
    then private.with_changes(usual, visit, array(select json_object_keys(updates))) end);
  return visit.updated_at;
end $$;

/** Moves a visit and gives its series another rhythm from there, all or nothing. */
create function change_job_date_and_frequency(p_job_id uuid, p_expected_updated_at timestamptz, p_new_date date,
    p_frequency text, p_updates json)
  returns json
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs := private.visit_to_change(p_job_id);
  reason text;
begin
  reason := case
    when visit.id is null then 'not_found'
    when visit.archived or visit.status <> 'pending' then 'not_open'
    when visit.updated_at <> p_expected_updated_at then 'booking_changed'
    when p_new_date is null then 'unknown'
    when p_frequency is not null and private.frequency_days(p_frequency) is null then 'unknown'
    else private.rhythm_block(visit, array(select later from private.visits_after(visit.id) later))
  end;
  if reason is not null then
    return json_build_object('refused', true, 'reason', reason);
  end if;
  return json_build_object('refused', false,
    'updated_at', private.restart_series(visit, p_new_date, p_frequency, p_updates));
end $$;
