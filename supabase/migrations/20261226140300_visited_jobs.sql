-- How a recorded visit completes its job, or is divided among neighbouring jobs.

create function private.metres_between(a point, b point) returns double precision
  language sql immutable strict set search_path = '' as $$
  select 12742000 * asin(sqrt(least(1, sind((b[1] - a[1]) / 2) ^ 2
    + cosd(a[1]) * cosd(b[1]) * sind((b[0] - a[0]) / 2) ^ 2)))
$$;

/**
 * Whether somebody has typed the times of the job that day. `edited_by` alone doesn't prove that, as other
 * edits set it too. If the times equal those of a recorded visit, the timer has set them.
 */
create function private.has_typed_times(job public.jobs, day date, left_at timestamptz) returns boolean
  language sql stable set search_path = '' as $$
  select coalesce(job.edited_by is not null
    and (job.started_at at time zone private.zone_of(job.user_id))::date = day
    and job.started_at < coalesce(job.completed_at, left_at)
    and not exists (
      select from public.job_time_logs
      where job_id = job.id and arrived_at = job.started_at
        and (job.completed_at is null or departed_at = job.completed_at)
    ), false)
$$;

/**
 * Completes the caller's jobs whose recorded visits leave no doubt that the work was done. The lists have the
 * same order. The phone has already compared each visit with the jobs that it knows. But crew can't read
 * their colleagues' open jobs, and the visit may have been for one of these nearby.
 */
create function auto_complete_jobs(
  p_job_ids uuid[], p_started_ats timestamptz[], p_completed_ats timestamptz[], p_days date[]
) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.member_of());
begin
  perform private.require(cardinality(own) > 0);
  with around as materialized (
    select j.id, j.user_id, j.status, j.helper_id, coalesce(j.assigned_to, j.user_id) as lead_id,
      coalesce(point(j.lng, j.lat), point(c.lng, c.lat)) as pin
    from public.jobs j
    left join public.clients c on c.id = j.client_id
    where j.user_id = any (own) and j.scheduled_date = any (p_days) and not j.archived
      and j.status in ('pending', 'completed')
  )
  update public.jobs j
    -- Staff may have corrected the visit before it was over. The phone only sends its own times.
    set status = 'completed', (started_at, completed_at) = (
      select coalesce(case when is_typed then j.started_at end, arrival.corrected_arrived_at, visited.started_at),
        coalesce(case when is_typed then j.completed_at end, departure.corrected_departed_at, visited.completed_at)
      from private.has_typed_times(j, visited.day, visited.completed_at) is_typed)
    from unnest(p_job_ids, p_started_ats, p_completed_ats, p_days) visited (id, started_at, completed_at, day)
    join around here using (id)
    left join public.job_time_logs arrival
      on (arrival.job_id, arrival.worker_id, arrival.arrived_at) = (visited.id, auth.uid(), visited.started_at)
    left join public.job_time_logs departure
      on (departure.job_id, departure.worker_id, departure.departed_at) = (visited.id, auth.uid(), visited.completed_at)
    where j.id = here.id and j.status = 'pending' and not j.archived and j.seasonal_plan_id is null
      and j.scheduled_date = visited.day and coalesce(j.assigned_to, j.user_id) = auth.uid()
      and case when private.is_stay(visited.started_at, null, interval '12 hours')
        then visited.completed_at > visited.started_at
          and visited.completed_at < visited.started_at + interval '1 day' end
      and here.pin is not null
      -- Near home, the owner may just have been at home.
      and not exists (
        select from public.profiles
        where id = here.user_id and private.metres_between(here.pin, point(home_lng, home_lat)) <= 175
      )
      and not exists (
        select from around other
        where other.user_id = here.user_id and other.id <> here.id and case other.status
          when 'pending' then private.metres_between(here.pin, other.pin) <= 300
          -- The stay may have been for this other job, which is done already.
          else auth.uid() in (other.lead_id, other.helper_id)
            and private.metres_between(here.pin, other.pin) <= 175 end
      );
end $$;

/**
 * Divides an owner's recorded stay among the neighbouring jobs that were done in that time. `p_shares` has
 * the arrival and the departure at each job.
 *
 * If one of the shares has the job and the arrival of the stay itself, it overwrites the stay's row.
 * Otherwise that row is kept, but marked as removed. In both cases, the phone can't add the stay again, and a
 * second call finds nothing to do.
 */
create function apply_neighbour_split(p_visit_id uuid, p_shares json) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  stay public.job_time_logs;
begin
  perform private.require(exists (select from private.owner_of()));
  select * into stay from public.job_time_logs
    where id = p_visit_id and user_id = auth.uid() and worker_id = user_id
    for update;
  if not found then
    raise exception 'time_visit_missing';
  end if;
  if stay.removed_at is not null or stay.estimated then
    return;
  end if;
  if stay.source <> 'auto' or stay.ignored or stay.correction_revision > 0 then
    raise exception 'time_revision_conflict';
  end if;

  if not coalesce((
    select sum(share.departed_at - share.arrived_at) <= stay.departed_at - stay.arrived_at
      and every(coalesce(share.arrived_at >= stay.arrived_at and share.departed_at <= stay.departed_at
        and share.departed_at > share.arrived_at
        and exists (select from public.jobs where id = share.job_id and user_id = stay.user_id), false))
    from json_populate_recordset(null::public.job_time_logs, p_shares) share), false) then
    raise exception 'time_invalid_range';
  end if;

  update public.job_time_logs set removed_at = now() where id = stay.id;
  insert into public.job_time_logs as known (user_id, job_id, worker_id, arrived_at, departed_at, estimated)
    select stay.user_id, share.job_id, stay.worker_id, share.arrived_at, share.departed_at, true
    from json_populate_recordset(null::public.job_time_logs, p_shares) share
    on conflict (job_id, worker_id, arrived_at) do update
      set departed_at = excluded.departed_at, estimated = true, removed_at = null
      where known.id = stay.id;
end $$;
