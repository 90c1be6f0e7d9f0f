-- A frequency change gives many series a new frequency at once. The app plans the dates from
-- `frequency_change_candidates`; the server then changes the series one by one. Members reach the tables
-- through functions only.

create table frequency_changes (
  id uuid primary key default gen_random_uuid(),
  business_id uuid not null references profiles on delete cascade deferrable,
  request_id uuid not null,
  -- A hash of the request. Another request with the same id is refused.
  request_digest text,
  -- The change runs only while this member is owner or office.
  started_by uuid not null,
  target_frequency text not null,
  date_rule text not null check (date_rule in ('fit', 'keep')),
  status text not null default 'running' check (status in ('running', 'paused', 'finished')),
  paused_reason text,
  -- The state of each crew member's notification, by user id: "waiting", "sent" or "not_sent"
  crew_notice json not null default '{}',
  is_notice_due boolean not null default false,
  acknowledged_at timestamptz,
  created_at timestamptz not null default clock_timestamp(),
  unique (business_id, request_id)
);
create unique index on frequency_changes (business_id) where status <> 'finished';
create index on frequency_changes (id) where is_notice_due;
select private.protect('frequency_changes');

create table frequency_change_items (
  id uuid primary key default gen_random_uuid(),
  change_id uuid not null references frequency_changes on delete cascade deferrable,
  root_job_id uuid not null,
  head_job_id uuid not null,
  planned_date date not null,
  fingerprint text not null,
  status text not null default 'waiting' check (status in ('waiting', 'changed', 'not_changed', 'put_back')),
  reason text,
  put_back_refused text,
  old_frequency text,
  client_name text,
  service_type text,
  -- Written by `private.change_series`
  undo_state json
);
create index on frequency_change_items (change_id, status);
select private.protect('frequency_change_items');

/**
 * The current name of a frequency, which an earlier version of the app may have named differently. Null if it
 * is unknown.
 */
create function private.frequency_name(frequency text) returns text
  language sql immutable set search_path = '' as $$
  select name from unnest(array['Daily', 'Weekly', 'Fortnightly', '3 Weekly', 'Monthly (4w)', '6 Weekly',
    'Bi-Monthly (8w)', 'Quarterly', '6 Months']) name
  where private.frequency_days(name) = private.frequency_days(frequency)
$$;

/** What is done at a visit and what it costs, for comparing visits. */
create function private.work_of(visit public.jobs) returns text
  language sql stable as $$
  select row(private.service_key(visit.service_type), visit.property_id, visit.price, visit.duration_minutes,
    visit.fixed_start_time, private.lines_of(visit))::text
$$;

create function private.has_remarks(visit public.jobs) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return concat(visit.notes, visit.client_instructions) <> ''
    or exists (select from public.job_photos where job_id = visit.id);
end $$;

/**
 * A hash of everything about these visits that matters to their series. `updated_at` can't replace it, as it
 * often stays the same when a series changes.
 */
create function private.fingerprint_of(visits public.jobs[]) returns text
  language plpgsql stable set search_path = '' as $$
begin
  return (select md5(coalesce(string_agg(
      row(id, archived, status, private.is_untouched(j), scheduled_date, recurrence_anchor_date, frequency,
        end_on_date, end_after_visits, assigned_to, helper_id, notes, recurring_items::jsonb, private.work_of(j),
        private.has_remarks(j))::text,
      '' order by id), ''))
    from unnest(visits) j);
end $$;

/** Why the series can't be rebuilt from its next visit without losing something. Null if it can. */
create function private.frequency_block(head public.jobs, later public.jobs[]) returns text
  language plpgsql stable set search_path = '' as $$
declare
  step integer := private.frequency_days(head.frequency);
begin
  return coalesce(
    case when step is null and head.seasonal_plan_id is null then 'unknown_frequency' end,
    private.rhythm_block(head, later),
    case
      -- All later visits must have the same crew, but the first visit may have a different one.
      when exists (select from unnest(later) j
        where (assigned_to, helper_id) is distinct from ((later[1]).assigned_to, (later[1]).helper_id)
          or private.frequency_days(frequency) is distinct from step
          or private.work_of(j) <> private.work_of(private.visit_like(head, visit_number))
          or private.has_remarks(j))
        then 'future_differs'
      when cardinality(later) = 0 and (coalesce(head.visit_number, 1) >= head.end_after_visits
        or head.recurrence_anchor_date + step > head.end_on_date)
        then 'series_ends'
    end);
end $$;

create function private.later_visits(visit_id uuid) returns public.jobs[]
  language plpgsql stable set search_path = '' as $$
begin
  return array(select later from private.visits_after(visit_id) later);
end $$;

/**
 * The series of a business that have a visit coming up. The head is the first of these visits. One query
 * follows all series, as there may be thousands: one after the other would take seconds.
 */
create function private.upcoming_series(business uuid, today date)
  returns table (head public.jobs, later public.jobs[], root_id uuid, last_done_date date, last_off_date date)
  language sql stable set search_path = '' as $$
  with recursive visits as materialized (
    select id, recurrence_source_id as source_id, scheduled_date, status, archived from public.jobs
    where user_id = business),
  upcoming as materialized (
    select id, recurrence_source_id as source_id from public.jobs
    where user_id = business and scheduled_date >= today and status = 'pending' and not archived
      and frequency is not null),
  earlier (head_id, id, source_id, scheduled_date, status, archived) as (
    select id, null::uuid, source_id, null::date, null, false from upcoming
      where source_id is null or source_id not in (select id from upcoming)
    union
    select head_id, visits.* from earlier join visits on visits.id = earlier.source_id),
  series as materialized (
    select head_id, min(id::text) filter (where source_id is null)::uuid as root,
      max(scheduled_date) filter (where status = 'completed') as last_done,
      max(scheduled_date) filter (where status = 'skipped' or archived) as last_off
    from earlier group by head_id
    having bool_or(id <> head_id and id in (select id from upcoming)) is not true),
  later (head_id, id, place) as (
    select head_id, head_id, 0 from series
    union all
    select head_id, visits.id, place + 1 from later join visits on visits.source_id = later.id
  ) cycle head_id, id set is_ring using path
  select head, coalesce(visits, '{}'), coalesce(root, head.id), last_done, last_off
  from series join public.jobs head on head.id = head_id
  left join (
    select head_id, array_agg(visit order by place) as visits from later join public.jobs visit using (id)
    where place > 0 and not is_ring and not archived
    group by head_id) followers using (head_id)
$$;

/** The caller's business. Refuses crew. */
create function private.business_to_plan() returns uuid
  language plpgsql stable set search_path = '' as $$
declare
  business uuid := public.get_business_id();
begin
  perform private.require(business in (select private.staff_of()));
  return business;
end $$;

create function frequency_change_candidates() returns json
  language plpgsql stable security definer set search_path = '' as $$
declare
  business uuid := private.business_to_plan();
  today date := private.today_of(business);
  latest public.frequency_changes;
  candidates json;
  head_by_visit jsonb;
begin
  -- No change starts while another is open, so an open one is the latest.
  select * into latest from public.frequency_changes where business_id = business order by created_at desc limit 1;

  with series as materialized (select * from private.upcoming_series(business, today)),
  latest_items as (
    select jsonb_object_agg(root_job_id, old_frequency) filter (where status = 'changed') as changed,
      jsonb_object_agg(root_job_id, true) filter (where status = 'waiting') as waiting
    from public.frequency_change_items where change_id = latest.id),
  described as (
    select (head).id as head_job_id, root_id as root_job_id, private.fingerprint_of(head || later) as fingerprint,
      coalesce(private.frequency_name((head).frequency), (head).frequency) as frequency,
      (head).scheduled_date as next_date, last_done_date, case when last_off_date >= today then last_off_date end
        as last_off_date,
      private.day_to_book(coalesce(later[cardinality(later)], head), (head).recurrence_anchor_date) as anchor_date,
      (head).end_on_date, (head).end_after_visits, (head).visit_number, (head).assigned_to, (head).helper_id,
      (coalesce(later[1], head)).assigned_to as grown_assigned_to,
      (coalesce(later[1], head)).helper_id as grown_helper_id,
      (head).duration_minutes, (head).recurring_items, (head).fixed_start_time, (head).service_type,
      (select name from public.clients where id = (head).client_id) as client_name,
      coalesce((head).location_address, (select address_text from public.clients where id = (head).client_id))
        as address,
      coalesce(private.frequency_block(head, later), case when waiting ? root_id::text then 'in_change' end)
        as blocked,
      nth.labels is not null as nth_items, coalesce(nth.labels, '[]') as nth_labels,
      coalesce(changed ? root_id::text, false) as in_last_change,
      changed ->> root_id::text as last_change_old_frequency
    from series, latest_items, lateral (
      select json_agg(item ->> 'description') as labels
      from jsonb_path_query((head).recurring_items::jsonb, '$.items[*]') item
      where round(private.number_of(item ->> 'every_n_visits')) > 1) nth)
  select (select json_agg(described order by client_name, next_date, head_job_id) from described),
      (select jsonb_object_agg(visit.id, (head).id) from series, unnest(head || later) visit)
    into candidates, head_by_visit;

  return json_build_object(
    'business_id', business,
    'today', today,
    'candidates', coalesce(candidates, '[]'),
    'visits', array(
      select json_build_object('date', scheduled_date, 'head_job_id', head_by_visit ->> id::text,
        'assigned_to', assigned_to, 'helper_id', helper_id, 'minutes', private.work_minutes(duration_minutes),
        'fixed_start_time', fixed_start_time)
      from public.jobs
      where user_id = business and scheduled_date between today and today + 56 and status = 'pending'
        and not archived),
    'schedules', array(
      select json_build_object('dow', day_of_week, 'active', is_active is not false,
        'max_minutes', coalesce(max_minutes, 400))
      from public.user_schedules where user_id = business),
    'members', array(
      select json_build_object('user_id', m.user_id, 'name', coalesce(nullif(m.display_name, ''), p.full_name))
      from public.business_members m left join public.profiles p on p.id = m.user_id
      where m.business_id = business),
    'open_change_id', case when latest.status <> 'finished' then latest.id end,
    'review_change_id', case when latest.status = 'finished' and latest.acknowledged_at is null then latest.id end,
    'last_change', case when latest.id is not null then json_build_object(
      'id', latest.id,
      'changed', (select count(*) from public.frequency_change_items
        where change_id = latest.id and status = 'changed'),
      'target_frequency', latest.target_frequency,
      -- In the business's time zone, as the app shows the date
      'created_at', latest.created_at at time zone private.zone_of(business)) end);
end $$;
