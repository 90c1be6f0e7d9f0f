-- A repeating booking is a chain of visits: each names the one before it in `recurrence_source_id`. The
-- server alone makes it longer, a few weeks ahead. That column has no foreign key and members may write any id
-- into it, so whatever follows it must name the business too.
--
-- `recurrence_anchor_date` holds the rhythm: the next visit is due one interval after it, even if this visit
-- was moved to another day.

create function private.frequency_days(frequency text) returns integer
  language sql immutable set search_path = '' as $$
  select days from (values
    ('Daily', 1), ('Weekly', 7), ('Fortnightly', 14), ('3 Weekly', 21), ('Monthly (4w)', 28), ('6 Weekly', 42),
    ('Bi-Monthly (8w)', 56), ('Quarterly', 90), ('6 Months', 180),
    -- As earlier versions of the app wrote them
    ('3 Weeks', 21), ('Monthly', 28), ('Every 4 Weeks', 28), ('Bi-Monthly', 56), ('6 Monthly', 180)
  ) known (name, days)
  where name = trim(frequency)
$$;

/**
 * Lets one transaction at a time change series. The lock is the business's: a whole day's visits are
 * completed in one statement, in any order, and with a lock for each series two such statements could wait
 * for each other.
 */
create function private.lock_series(business uuid) returns void
  language sql set search_path = '' as $$
  select pg_advisory_xact_lock(hashtextextended('series of ' || business, 0))
$$;

create function private.lock_own_series() returns trigger
  language plpgsql set search_path = '' as $$
begin
  perform private.lock_series(business) from private.member_of() business order by business;
  return null;
end $$;
-- A visit that is over, or whose work changes, makes its series longer. The lock comes before the visit's own:
-- whoever changes the series has the one and may be about to ask for the other.
create trigger jobs_lock_series
  before update of status, price, service_type, unit_line_items, extra_items, duration_minutes, fixed_start_time,
    property_id on jobs
  for each statement execute function private.lock_own_series();

/** While held, visits keep their version: a phone's change of a visit must not fail over its neighbours. */
create function private.hold_versions(held boolean) returns void
  language sql set search_path = '' as $$
  select set_config('app.keep_version', case when held then 'on' else 'off' end, true)
$$;

/** Nobody worked on this visit yet, and no money hangs on it. */
create function private.is_untouched(visit public.jobs) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return not visit.archived and visit.status = 'pending' and visit.payment_status = 'unpaid'
    and num_nonnulls(visit.started_at, visit.completed_at, visit.invoice_id, visit.bill_to_invoice_id,
      visit.paid_at, visit.stripe_payment_intent_id) = 0
    and not exists (select from public.job_time_logs
      where job_id = visit.id and user_id = visit.user_id and removed_at is null and not ignored);
end $$;

/** What the visit with this number is like in a series that goes on as in `pattern`. */
create function private.visit_like(pattern public.jobs, number integer) returns public.jobs
  language plpgsql immutable set search_path = '' as $$
declare
  content record;
begin
  pattern.visit_number := number;
  select * into content from private.visit_of_template(pattern.recurring_items, number);
  if found then
    pattern.price := content.price;
    pattern.duration_minutes := content.duration_minutes;
    pattern.extra_items := content.extra_items;
  else
    pattern.recurring_items := null;
  end if;
  return pattern;
end $$;

/**
 * The swept visits whose note and photos go to the visit with this number, which is booked after `visit`. Those
 * with a lower number are among them when the series has passed their number over.
 */
create function private.replaced_visits(visit public.jobs, number integer) returns uuid[]
  language plpgsql stable set search_path = '' as $$
begin
  return array(select id from public.jobs
    where user_id = visit.user_id and client_id = visit.client_id and swept_from_id is not null and archived
      and visit_number <= number and private.frequency_days(frequency) = private.frequency_days(visit.frequency)
      and (swept_from_id = visit.id or swept_from_id in (select id from private.visits_before(visit.id))));
end $$;

/**
 * The day of a visit that is due on `due`, after this one. When the owner switched a weekday off and had this visit
 * moved to a working day nearby, the later ones go there too. Any other move is for this visit alone. The rhythm
 * stays, for when the weekday is worked again.
 */
create function private.day_beside_day_off(visit public.jobs, due date) returns date
  language plpgsql stable set search_path = '' as $$
declare
  beside date := due + (select placed_date - ideal_date from public.orvane_placement_log
    where job_id = visit.id and ideal_date = visit.recurrence_anchor_date order by created_at desc limit 1);
  days_off integer[];
begin
  if abs(beside - due) between 1 and 3 and beside >= private.today_of(visit.user_id)
    and visit.seasonal_plan_id is null and private.frequency_days(visit.frequency) > 1 then
    days_off := array(
      select day_of_week from public.user_schedules where user_id = visit.user_id and is_active is false);
    if extract(dow from due) = any (days_off) and extract(dow from beside) <> all (days_off) then
      return beside;
    end if;
  end if;
  return due;
end $$;

/**
 * Books the visits after this one that are missing, up to so many days from today, and at least one from today
 * on: a quarterly series would end otherwise. Done again, it adds nothing.
 *
 * Days before today are left out, but for the last of them: after the winter, one tap on "Done" would book
 * all the weeks in which nobody mowed. `from_the_start` counts them all: visits of a series that began on a
 * phone without a network may be done already, and come right after. No visit is booked up to `after_day`.
 * `like_visit` is what new visits are like, if not like this one.
 */
create function private.grow_series(visit_id uuid, days_ahead integer default 56,
    from_the_start boolean default false, after_day date default null, like_visit public.jobs default null)
  returns void
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs;
  following public.jobs;
  -- What new visits are like: the last visit that nobody touched, as people change a series from a visit on.
  pattern public.jobs;
  added public.jobs;
  replaced uuid[];
  season_visits integer;
  today date;
  day date;
  step integer;
  number integer;
  has_next boolean := false;
  passed uuid[] := array[visit_id];
begin
  perform private.lock_series(user_id) from public.jobs where id = visit_id;
  select * into visit from public.jobs where id = visit_id;
  pattern := case when like_visit.id is null then visit else like_visit end;
  today := private.today_of(visit.user_id);
  if visit.archived then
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
      if private.is_untouched(visit) then
        has_next := has_next or visit.scheduled_date >= today;
        pattern := visit;
      end if;
      continue;
    end if;

    step := private.frequency_days(visit.frequency);
    day := visit.recurrence_anchor_date + step;
    number := coalesce(visit.visit_number, 1) + 1;
    if day < today and season_visits is null and not from_the_start then
      day := day + (today - day) / step * step;
    end if;
    if day <= after_day then
      day := day + ((after_day - day) / step + 1) * step;
    end if;
    -- Visits with work or money stay when their series moves. The client needs no second one on their day.
    while exists (select from public.jobs j
        where client_id = visit.client_id and scheduled_date = day and not archived
          and service_type is not distinct from visit.service_type
          and property_id is not distinct from visit.property_id and not private.is_untouched(j)) loop
      day := day + step;
      number := number + 1;
    end loop;
    exit when day is null
      or day > today + days_ahead and has_next
      or day > visit.end_on_date
      or number > visit.end_after_visits
      or number > season_visits;

    pattern := private.visit_like(pattern, number);
    replaced := private.replaced_visits(visit, number);
    insert into public.jobs (user_id, client_id, property_id, service_type, location_address, lat, lng, price,
        duration_minutes, sort_order, scheduled_date, fixed_start_time, assigned_to, helper_id, frequency,
        recurrence_source_id, recurrence_anchor_date, end_on_date, end_after_visits, visit_number,
        recurring_items, seasonal_plan_id, pass_fees_to_client, unit_line_items, extra_items, notes)
      values (pattern.user_id, pattern.client_id, pattern.property_id, pattern.service_type,
        pattern.location_address, pattern.lat, pattern.lng, pattern.price, pattern.duration_minutes,
        greatest(pattern.sort_order, 1), private.day_beside_day_off(visit, day), pattern.fixed_start_time,
        pattern.assigned_to, pattern.helper_id, visit.frequency, visit.id, day, visit.end_on_date,
        visit.end_after_visits, number, pattern.recurring_items, pattern.seasonal_plan_id,
        pattern.pass_fees_to_client, pattern.unit_line_items, pattern.extra_items,
        (select string_agg(nullif(notes, ''), E'\n' order by visit_number) from public.jobs where id = any (replaced)))
      -- A phone may have sent this visit in the meantime. It is met in the next round.
      on conflict (user_id, recurrence_source_id) do nothing
      returning * into added;
    if found then
      if added.scheduled_date <> day then
        insert into public.orvane_placement_log (user_id, job_id, ideal_date, placed_date)
          values (added.user_id, added.id, day, added.scheduled_date);
      end if;
      if replaced <> '{}' then
        update public.job_photos set job_id = added.id where job_id = any (replaced);
        update public.jobs set swept_from_id = null where id = any (replaced);
      end if;
      has_next := has_next or day >= today;
      visit := added;
      pattern := added;
    end if;
  end loop;
end $$;

create function private.grow_series_of_row() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.grow_series(new.id, from_the_start => tg_op = 'INSERT');
  return null;
end $$;
create trigger jobs_series_begins after insert on jobs
  for each row when (
    new.frequency is not null and num_nonnulls(new.recurrence_source_id, new.seasonal_plan_id) = 0
  )
  execute function private.grow_series_of_row();
-- Not when `archived` changes: the visits of an archived client would come back.
create trigger jobs_visit_over after update of status on jobs
  for each row when (old.status = 'pending' and new.status <> 'pending' and new.frequency is not null)
  execute function private.grow_series_of_row();

/**
 * The visits to come of an archived client are taken off, and don't come back with the client. But a visit that is left
 * would make its series longer again once it is deleted, or reopened and done.
 */
create function private.end_series_of_client() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.hold_versions(true);
  update public.jobs set end_on_date = recurrence_anchor_date
    where client_id = new.id and status <> 'pending' and not archived and frequency is not null
      and seasonal_plan_id is null;
  perform private.hold_versions(false);
  return null;
end $$;
create trigger clients_series_end after update of archived on clients
  for each row when (new.archived and not old.archived) execute function private.end_series_of_client();
-- Both changes reach the client's visits.
create trigger clients_lock_series before update of archived, pass_fees on clients
  for each statement execute function private.lock_own_series();

/**
 * New visits copy the last untouched one. Before a member changes the work of that visit, the next one is booked
 * from it as it was: else a change for "Just This Visit" would reach all later ones. A change that is meant for
 * them reaches them through `sweep_recurrence_future`. Who works the visit is left out on purpose: later visits
 * follow the crew of the last one.
 *
 * It runs as the caller, to tell a member's own write from those of the series' functions.
 */
create function private.book_next_before_change() returns trigger
  language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' then
    perform private.book_next_unless_booked(old);
  end if;
  return new;
end $$;

/** A definer, as crew don't see all visits of a series. */
create function private.book_next_unless_booked(visit public.jobs) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from private.visits_after(visit.id) later where private.is_untouched(later)) then
    -- A visit that a postponed one has passed would be out of reach of a change for all that follow.
    perform private.grow_series(visit.id, after_day => visit.scheduled_date);
  end if;
end $$;

create trigger jobs_next_before_change before update on jobs
  for each row when (
    old.status = 'pending' and not new.archived
    -- With another frequency, or none, the series is built anew from this visit.
    and private.frequency_days(new.frequency) = private.frequency_days(old.frequency)
    and (new.price, new.service_type, new.unit_line_items::jsonb, new.extra_items::jsonb, new.duration_minutes,
        new.fixed_start_time, new.property_id)
      is distinct from (old.price, old.service_type, old.unit_line_items::jsonb, old.extra_items::jsonb,
        old.duration_minutes, old.fixed_start_time, old.property_id)
    -- Not when the same write ends the series here.
    and (coalesce(new.visit_number, 1) >= new.end_after_visits
      or old.recurrence_anchor_date + private.frequency_days(new.frequency) > new.end_on_date) is not true
  )
  execute function private.book_next_before_change();

/**
 * The visit, for a function that changes its series: the caller may, and nobody else changes one of the
 * business meanwhile. Null if there is no such visit.
 */
create function private.visit_to_change(visit_id uuid) returns public.jobs
  language plpgsql set search_path = '' as $$
declare
  visit public.jobs;
begin
  select * into visit from public.jobs where id = visit_id;
  if found then
    perform private.require(visit.user_id = any (array(select private.staff_of())));
    perform private.lock_series(visit.user_id);
    select * into visit from public.jobs where id = visit_id;
  end if;
  return visit;
end $$;

/** Makes the series longer; `p_anchor_date` is the day from which its rhythm goes on. */
create function ensure_job_recurrence_horizon(p_job_id uuid, p_horizon_days integer,
    p_anchor_date date default null)
  returns void
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs := private.visit_to_change(p_job_id);
begin
  perform private.require(visit.id is not null);
  if p_anchor_date is not null then
    perform private.hold_versions(true);
    update public.jobs set recurrence_anchor_date = p_anchor_date where id = visit.id;
    perform private.hold_versions(false);
  end if;
  perform private.grow_series(visit.id, p_horizon_days, from_the_start => p_anchor_date is not null);
end $$;

/**
 * A phone without a network books the next visit of a series itself. The visit before it may have been deleted
 * since, or the series may have ended.
 */
create function private.drop_visit_after_end() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.jobs
      where user_id = new.user_id and id = new.recurrence_source_id
        and (archived or frequency is null or coalesce(visit_number, 1) >= end_after_visits
          -- One that the server books beside a day off may be a few days late.
          or end_on_date < greatest(coalesce(new.recurrence_anchor_date, new.scheduled_date),
            recurrence_anchor_date + private.frequency_days(frequency)))) then
    new.archived := true;
  end if;
  return new;
end $$;
-- By its name it runs before `jobs_tidy`, which takes the links off archived visits.
create trigger jobs_after_end before insert on jobs
  for each row when (new.recurrence_source_id is not null) execute function private.drop_visit_after_end();
