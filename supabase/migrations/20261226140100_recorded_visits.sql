-- The stays at jobs that phones record, and how staff correct them.

-- A worker's stay at a job. `job_id` has no foreign key: a refused row would stop the timer of the phone that
-- sends it.
create table job_time_logs (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  job_id uuid not null,
  worker_id uuid not null,
  arrived_at timestamptz not null,
  departed_at timestamptz,
  source text not null default 'auto' check (source in ('auto', 'manual')),
  inferred_arrival boolean not null default false,
  inferred_exit boolean not null default false,
  estimated boolean not null default false,
  corrected_arrived_at timestamptz,
  corrected_departed_at timestamptz,
  corrected_at timestamptz,
  corrected_by uuid,
  removed_at timestamptz,
  ignored boolean not null default false,
  correction_revision integer not null default 0,
  -- The job's own times (`started_at` and `completed_at`) no longer include this stay.
  is_former boolean not null default false,
  unique (job_id, worker_id, arrived_at)
);
create index on job_time_logs (user_id, arrived_at);

select private.protect('job_time_logs',
  '{id, user_id, job_id, worker_id, arrived_at, departed_at, source, inferred_arrival,
    inferred_exit}');
create policy "staff read" on job_time_logs for select using (user_id = any (array(select private.staff_of())));
create policy "own are read" on job_time_logs for select using (
  worker_id = (select auth.uid()) and user_id = any (array(select private.member_of()))
);
create policy "own are added" on job_time_logs for insert with check (
  worker_id = (select auth.uid()) and user_id = any (array(select private.member_of()))
);
create policy "own are changed" on job_time_logs for update using (
  worker_id = (select auth.uid()) and user_id = any (array(select private.member_of()))
);

/**
 * Whether somebody can have been at work from `arrived` to `departed`. If `departed` is null, only `arrived`
 * is checked. `ahead` is how far the phone's clock may be ahead.
 */
create function private.is_stay(
  arrived timestamptz, departed timestamptz, ahead interval, longest interval default '12 hours'
) returns boolean
  language sql stable set search_path = '' as $$
  select case when arrived between '2000-01-01' and now() + ahead
    then departed is null
      -- Phones count in milliseconds: a shorter stay would have no length there.
      or departed between arrived + interval '1 millisecond' and least(arrived + longest, now() + ahead)
    else false end
$$;

create function private.is_job_elsewhere(job uuid, business uuid) returns boolean
  language sql stable security definer set search_path = '' as $$
  select exists (select from public.jobs where id = job and user_id <> business)
$$;

/**
 * Whether the caller has never led the job or helped with it, not even before it was given to somebody else.
 */
create function private.is_job_of_others(job_id uuid) returns boolean
  language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.jobs job where id = job_id and (private.job_as_seen(job, '-infinity')).id is null)
$$;

/**
 * When an open job is given to somebody else, started again after a stop, or moved to a later day, the hours
 * until then are kept as stays of those who worked them.
 */
create function private.keep_former_stays() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  departed timestamptz := coalesce(old.completed_at, now());
  -- Whether the job's new times include the old stay. Times that a member typed include it. Times that came
  -- with a "Done" may be those of a second stay, which began after the old one.
  is_still_told boolean := coalesce(
    new.completed_at - new.started_at <= interval '12 hours' and (new.status = old.status or new.started_at < departed),
    new.started_at < departed and (new.scheduled_date = old.scheduled_date
      or new.scheduled_date <= (new.started_at at time zone private.zone_of(new.user_id))::date), false);
begin
  if is_still_told then
    -- When the job was moved or given away, its work was recorded as ending at that moment. A "Done" that
    -- arrives only now tells when the work really ended.
    delete from public.job_time_logs
      where job_id = new.id and worker_id in (coalesce(new.assigned_to, new.user_id), new.helper_id)
        and arrived_at = new.started_at and is_former and source = 'manual' and corrected_at is null;
    update public.job_time_logs
      set is_former = false, departed_at = least(departed_at, new.completed_at)
      where job_id = new.id and worker_id in (coalesce(new.assigned_to, new.user_id), new.helper_id)
        and arrived_at = new.started_at and is_former and corrected_at is null;
  end if;
  insert into public.job_time_logs as seen (user_id, job_id, worker_id, arrived_at, departed_at, source, is_former)
    select old.user_id, old.id, worker, old.started_at, departed, 'manual', true
    from unnest(array[coalesce(old.assigned_to, old.user_id), old.helper_id]) worker
    where worker is not null and private.is_stay(old.started_at, departed, interval '5 minutes')
      and (is_still_told and worker in (coalesce(new.assigned_to, new.user_id), new.helper_id)) is not true
    -- The worker's phone may have recorded this stay already, and started the timer with it. If the timer was
    -- stopped, its stop replaces the recorded departure, as staff may have corrected the timer.
    on conflict (job_id, worker_id, arrived_at) do update
      set is_former = true,
        departed_at = coalesce(old.completed_at, case seen.source when 'auto' then seen.departed_at end, departed)
      where not seen.is_former;
  return null;
end $$;
create trigger jobs_former_stays after update on jobs
  for each row when (
    coalesce(old.started_at, new.started_at) is not null and old.status <> 'completed'
    and (new.assigned_to, new.helper_id, new.started_at, new.completed_at, new.scheduled_date)
      is distinct from (old.assigned_to, old.helper_id, old.started_at, old.completed_at, old.scheduled_date)
    -- If only the times were removed, they were taken back on purpose, and aren't kept.
    and (new.started_at is not null
      or (new.assigned_to, new.helper_id, new.status, new.scheduled_date)
        is distinct from (old.assigned_to, old.helper_id, old.status, old.scheduled_date))
  )
  execute function private.keep_former_stays();

/**
 * Stores the caller's start or stop of a job that others have changed since `p_version`. If the caller is
 * still to do the job that day, the times go into its timer. If not, they are kept as a stay, and no row is
 * returned.
 */
create function time_changed_job(p_job_id uuid, p_version timestamptz, p_started_at timestamptz,
    p_completed_at timestamptz)
  returns setof jobs
  language plpgsql security definer set search_path = '' as $$
declare
  job public.jobs;
  seen public.jobs;
  began_at timestamptz;
begin
  perform private.require(exists (
    select from public.jobs where id = p_job_id and user_id = any (array(select private.member_of()))));
  select * into job from public.jobs where id = p_job_id for no key update;
  seen := private.job_as_seen(job, p_version);
  began_at := coalesce(p_started_at, seen.started_at);
  if (auth.uid() in (coalesce(seen.assigned_to, seen.user_id), seen.helper_id)) is not true
    or private.was_taken_early(job, p_version) then
    return;
  end if;
  if job.status = 'pending' and not job.archived and job.scheduled_date = seen.scheduled_date
    and auth.uid() in (coalesce(job.assigned_to, job.user_id), job.helper_id)
    and (job.started_at is null or job.started_at = began_at or job.completed_at <= began_at) then
    return query update public.jobs set started_at = began_at, completed_at = p_completed_at where id = job.id
      returning *;
  elsif private.is_stay(began_at, coalesce(p_completed_at, now()), interval '5 minutes')
    and (began_at < lower(private.hours_open())) is not true then
    insert into public.job_time_logs as known (user_id, job_id, worker_id, arrived_at, departed_at, source, is_former)
      values (job.user_id, job.id, auth.uid(), began_at, coalesce(p_completed_at, now()), 'manual', true)
      on conflict (job_id, worker_id, arrived_at) do update set departed_at = excluded.departed_at
        where known.source = 'manual' and known.corrected_at is null;
  end if;
end $$;

/**
 * A phone sends its visits again until they are accepted. It only drops a visit after one of the three errors
 * raised here. Any other would hold up its visits for ever.
 */
create function private.guard_visit() returns trigger
  language plpgsql set search_path = '' as $$
declare
  known public.job_time_logs;
  is_crew boolean := new.user_id <> all (array(select private.staff_of()));
begin
  if current_user not in ('anon', 'authenticated') then
    return new;
  end if;
  if tg_op = 'UPDATE' then
    known := old;
  else
    -- Phones would take two visits within one millisecond for the same.
    new.arrived_at := date_trunc('milliseconds', new.arrived_at);
    select * into known from public.job_time_logs
      where job_id = new.job_id and worker_id = new.worker_id and arrived_at = new.arrived_at;
  end if;

  -- The phone may still have a visit that staff have removed, or that was divided among neighbouring jobs.
  if known.removed_at is not null or known.estimated
    or (known.user_id, known.job_id, known.arrived_at) <> (new.user_id, new.job_id, new.arrived_at)
    or private.is_job_elsewhere(new.job_id, new.user_id)
    or is_crew and known.id is null and private.is_job_of_others(new.job_id) then
    raise exception 'time_visit_identity_locked';
  end if;
  if 'manual' in (known.source, new.source) then
    raise exception 'hours_approval_required';
  end if;
  -- A phone whose clock was set by hand may be hours ahead. Its visits are better wrong than lost.
  if not private.is_stay(new.arrived_at, new.departed_at, interval '12 hours')
    or is_crew and new.arrived_at < lower(private.hours_open()) then
    raise exception 'hours_invalid_range';
  end if;
  return new;
end $$;
create trigger job_time_logs_guard before insert or update on job_time_logs
  for each row execute function private.guard_visit();

/**
 * The visits of these jobs with the times that count, newest first. Crew get only their own. For the next
 * page, pass the last row's `raw_arrived_at` and `id`.
 */
create function get_job_time_visits(
  p_job_ids uuid[], p_limit integer, p_before_arrival timestamptz default null, p_before_id uuid default null
) returns table (
  id uuid, user_id uuid, job_id uuid, worker_id uuid, worker_name text,
  raw_arrived_at timestamptz, raw_departed_at timestamptz, arrived_at timestamptz, departed_at timestamptz,
  source text, inferred_arrival boolean, inferred_exit boolean, estimated boolean, ignored boolean, correction_revision integer,
  corrected_at timestamptz, corrected_by uuid, corrected_by_name text, owner_adjusted boolean, can_edit boolean,
  is_former boolean
)
  language plpgsql stable security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.member_of());
  as_staff uuid[] := array(select private.staff_of());
begin
  perform private.require(cardinality(own) > 0);
  return query
    select v.id, v.user_id, v.job_id, v.worker_id, coalesce(worker.display_name, ''),
      v.arrived_at, v.departed_at,
      coalesce(v.corrected_arrived_at, v.arrived_at), coalesce(v.corrected_departed_at, v.departed_at),
      v.source, v.inferred_arrival and v.corrected_arrived_at is null,
      v.inferred_exit and v.corrected_departed_at is null, v.estimated, v.ignored, v.correction_revision,
      v.corrected_at, v.corrected_by, corrector.display_name, v.corrected_by is not distinct from v.user_id,
      v.user_id = any (as_staff) and (v.user_id = auth.uid() or v.corrected_by is distinct from v.user_id),
      v.is_former
    from public.job_time_logs v
    left join public.business_members worker on worker.business_id = v.user_id and worker.user_id = v.worker_id
    left join public.business_members corrector
      on corrector.business_id = v.user_id and corrector.user_id = v.corrected_by
    where v.job_id = any (p_job_ids) and v.removed_at is null
      and v.user_id = any (case when v.worker_id = auth.uid() then own else as_staff end)
      and (p_before_arrival is null or (v.arrived_at, v.id) < (p_before_arrival, p_before_id))
    order by v.arrived_at desc, v.id desc
    limit least(p_limit, 200);
end $$;

/** Returns the visit, even a removed one, and locks it. Throws unless the caller is staff there. */
create function private.visit_held_by_staff(visit_id uuid) returns public.job_time_logs
  language plpgsql set search_path = '' as $$
declare
  own uuid[] := array(select private.member_of());
  visit public.job_time_logs;
begin
  perform private.require(cardinality(own) > 0);
  select * into visit from public.job_time_logs where id = visit_id and user_id = any (own) for update;
  if not found then
    raise exception 'time_visit_missing';
  end if;
  if visit.user_id <> all (array(select private.staff_of())) then
    raise exception 'time_not_allowed';
  end if;
  return visit;
end $$;

create function private.keep_owners_times(visit public.job_time_logs) returns void
  language plpgsql set search_path = '' as $$
begin
  if visit.corrected_by = visit.user_id and auth.uid() <> visit.user_id then
    raise exception 'time_owner_adjusted';
  end if;
end $$;

/** Corrects a visit's times. Throws if staff have corrected them since `seen_revision`, if given. */
create function private.correct_visit(correction_id uuid, visit_id uuid, seen_revision integer,
    arrived timestamptz, departed timestamptz, is_left_out boolean)
  returns void
  language plpgsql set search_path = '' as $$
declare
  visit public.job_time_logs := private.visit_held_by_staff(visit_id);
  asked jsonb := jsonb_build_object('visit_id', visit_id, 'revision', seen_revision, 'arrived_at', arrived,
    'departed_at', departed, 'ignored', is_left_out);
begin
  insert into public.request_answers (user_id, kind, request_id, request)
    values (visit.user_id, 'time_correction', correction_id, asked)
    on conflict do nothing;
  if not found then
    if asked <> (select request::jsonb from public.request_answers
        where user_id = visit.user_id and kind = 'time_correction' and request_id = correction_id) then
      raise exception 'time_request_reused';
    end if;
    return;
  end if;

  if visit.removed_at is not null then
    raise exception 'time_visit_missing';
  end if;
  perform private.keep_owners_times(visit);
  if seen_revision <> visit.correction_revision then
    raise exception 'time_revision_conflict';
  end if;
  if not private.is_stay(arrived, departed, interval '5 minutes') or departed is null and not is_left_out then
    raise exception 'time_invalid_range';
  end if;
  update public.job_time_logs
    set corrected_arrived_at = arrived, corrected_departed_at = departed, ignored = is_left_out,
      corrected_at = now(), corrected_by = auth.uid(), correction_revision = correction_revision + 1
    where id = visit.id;
end $$;

/** Corrects the times of a visit. The recorded times are kept too. */
create function save_job_time_visit(
  p_request_id uuid, p_visit_id uuid, p_arrived_at timestamptz, p_departed_at timestamptz
) returns void
  language sql security definer set search_path = '' as $$
  select private.correct_visit(p_request_id, p_visit_id, null, p_arrived_at, p_departed_at, false)
$$;

/**
 * Like `save_job_time_visit`, but throws if staff have corrected the visit since `p_expected_revision`. An
 * ignored visit counts in no sum, and needs no departure.
 */
create function correct_job_time_visit(
  p_request_id uuid, p_visit_id uuid, p_expected_revision integer,
  p_arrived_at timestamptz, p_departed_at timestamptz, p_ignored boolean
) returns void
  language sql security definer set search_path = '' as $$
  select private.correct_visit(p_request_id, p_visit_id, coalesce(p_expected_revision, 0), p_arrived_at,
    p_departed_at, coalesce(p_ignored, false))
$$;

/** Marks the visit as removed. If the row were deleted, the phone would add it again. */
create function remove_job_time_visit(p_visit_id uuid) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.job_time_logs := private.visit_held_by_staff(p_visit_id);
begin
  if visit.removed_at is null then
    perform private.keep_owners_times(visit);
    -- End it too, as an open visit means that somebody is at the job.
    update public.job_time_logs
      set removed_at = now(), departed_at = coalesce(departed_at, greatest(now(), arrived_at))
      where id = visit.id;
  end if;
end $$;
