-- Former states of jobs that were moved, reassigned or reopened. A phone without a signal still shows these,
-- and its member works by them. Only the server reads this table.
create table former_jobs (
  number bigint generated always as identity primary key,
  job_id uuid not null,
  created_at timestamptz not null default now(),

  -- As in `jobs`
  user_id uuid not null references profiles on delete cascade deferrable,
  updated_at timestamptz not null,
  status text not null,
  scheduled_date date,
  started_at timestamptz,
  assigned_to uuid,
  helper_id uuid,

  -- The job's next version, if a change of its series caused it, and the member who made that change
  followed_as timestamptz,
  followed_whom uuid,

  constraint former_jobs_job_id_fkey
    foreign key (job_id, user_id) references jobs (id, user_id) on delete cascade deferrable
);
create index on former_jobs (user_id);
create index on former_jobs (job_id, updated_at);
create index on former_jobs (created_at);
select private.protect('former_jobs');
-- Few phones are without a signal for that long.
select cron.schedule('forget-former-jobs', '59 16 * * *', $$
  delete from public.former_jobs where created_at < now() - interval '90 days' $$);

create function private.keep_former_job() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into public.former_jobs (job_id, user_id, updated_at, status, scheduled_date, started_at, assigned_to, helper_id)
    values (old.id, old.user_id, old.updated_at, old.status, old.scheduled_date, old.started_at, old.assigned_to,
      old.helper_id);
  return null;
end $$;
create trigger jobs_former after update on jobs
  for each row when (
    new.status = 'pending'
    and (new.status, new.scheduled_date) is distinct from (old.status, old.scheduled_date)
    or (new.assigned_to, new.helper_id) is distinct from (old.assigned_to, old.helper_id)
  )
  execute function private.keep_former_job();

/**
 * Returns the job's present version if the job has changed since `p_version`, but only because the caller
 * changed its series. Otherwise returns null. With the present version, the caller's phone can still send an
 * edit that was made to the older one.
 */
create function version_with_series(p_job_id uuid, p_version timestamptz) returns timestamptz
  language sql stable security definer set search_path = '' as $$
  select private.require(auth.uid() is not null);
  with recursive own (version) as (
    select p_version
    union
    select followed_as from own
    join public.former_jobs on job_id = p_job_id and updated_at = version and followed_whom = auth.uid()
  )
  select updated_at from own join public.jobs on id = p_job_id and updated_at = version where version <> p_version
$$;

/** The job's first state since `version` that the caller could see. Null if there is none. */
create function private.job_as_seen(job public.jobs, version timestamptz) returns public.jobs
  language sql stable set search_path = '' as $$
  select seen
  from (
    select number, json_populate_record(job, row_to_json(former)) as seen
    from public.former_jobs former
    where job_id = job.id and updated_at >= version
    union all
    select null, job
  ) states
  where (seen).user_id = any (array(select private.staff_of())) or auth.uid() in ((seen).assigned_to, (seen).helper_id)
  order by number
  limit 1
$$;

/**
 * Whether the caller, a crew member, was taken off the job more than a day before its date, without having
 * begun it. Then they can't have done the work, so their "Done" is refused. Otherwise they could read the
 * client's details again.
 */
create function private.was_taken_early(job public.jobs, version timestamptz) returns boolean
  language sql stable set search_path = '' as $$
  select job.user_id <> all (array(select private.staff_of()))
    and (auth.uid() in (job.assigned_to, job.helper_id)) is not true
    and not exists (
      select from public.former_jobs
      where job_id = job.id and updated_at >= version and auth.uid() in (assigned_to, helper_id)
        and (started_at is null and scheduled_date > (created_at at time zone private.zone_of(user_id))::date + 1) is not true)
$$;

/**
 * The job as completed by the caller, who saw it at `version`. If the job was moved or reassigned since, it
 * usually returns to its former day and worker. The later visits of its series stay as they are.
 *
 * If the job is already marked done, and the caller is its worker or helper, only its times change. Of the
 * recorded end and the caller's `ended_at`, the earlier one is kept. If the job has no start yet, it gets the
 * caller's.
 *
 * Returns null if the job was skipped or deleted since, or if its new worker has begun or done it. Also
 * returns null if the job wasn't the caller's, or was taken from them early.
 */
create function private.job_as_done(job public.jobs, version timestamptz, ended_at timestamptz, began_at timestamptz)
  returns public.jobs
  language plpgsql stable set search_path = '' as $$
declare
  seen public.jobs := private.job_as_seen(job, version);
  worker uuid := case when auth.uid() in (seen.assigned_to, seen.helper_id) then auth.uid()
    else coalesce(seen.assigned_to, job.user_id) end;
  is_handed_over boolean := (worker in (coalesce(job.assigned_to, job.user_id), job.helper_id)) is not true;
  begun_since timestamptz := nullif(job.started_at, seen.started_at);
  series public.jobs := json_populate_record(job, job.agreed);
begin
  if job.status = 'completed' and not job.archived
    and auth.uid() in (coalesce(job.assigned_to, job.user_id), job.helper_id) then
    began_at := coalesce(job.started_at, began_at);
    ended_at := least(job.completed_at, ended_at);
    if (ended_at <= began_at) is not true then
      job.started_at := began_at;
      job.completed_at := ended_at;
    end if;
    return job;
  end if;
  if seen.id is null or private.was_taken_early(job, version) or job.archived or job.status <> 'pending'
    or is_handed_over and begun_since is not null
    or exists (select from public.former_jobs
      where job_id = job.id and updated_at >= version and status = 'completed') then
    return null;
  end if;
  if is_handed_over then
    job.assigned_to := seen.assigned_to;
    job.helper_id := seen.helper_id;
    job.agreed := case when job.frequency is not null then private.agreed_beside(job, series) end;
  end if;
  job.started_at := coalesce(begun_since, began_at, seen.started_at);
  -- If the work began on the job's new day, the new day stays.
  if (job.started_at at time zone private.zone_of(job.user_id))::date is distinct from job.scheduled_date then
    job.scheduled_date := seen.scheduled_date;
  end if;
  job.completed_at := coalesce(ended_at, job.completed_at);
  job.status := 'completed';
  return job;
end $$;

/** Completes a job that the caller saw at `p_version`. Returns no row if `job_as_done` returns null. */
create function complete_job(p_job_id uuid, p_version timestamptz, p_completed_at timestamptz,
    p_started_at timestamptz default null)
  returns setof jobs
  language plpgsql security definer set search_path = '' as $$
declare
  job public.jobs;
  done public.jobs;
begin
  select * into job from public.jobs where id = p_job_id;
  perform private.require(job.user_id = any (array(select private.member_of())));
  perform private.lock_series(job.user_id);
  select * into job from public.jobs where id = p_job_id for no key update;
  done := private.job_as_done(job, p_version, p_completed_at, p_started_at);
  return query update public.jobs
    set status = done.status, scheduled_date = done.scheduled_date, assigned_to = done.assigned_to,
      helper_id = done.helper_id, agreed = done.agreed, started_at = done.started_at, completed_at = done.completed_at
    where id = done.id
    returning *;
end $$;

/**
 * Completes those of the jobs that are pending. `p_completed_ats` and `p_versions` have, in the same order,
 * the time for each job and the version that the caller saw. Ids that exist only on the phone are ignored.
 */
create function set_jobs_completed(p_job_ids uuid[], p_completed_ats timestamptz[],
    p_versions timestamptz[] default null)
  returns void
  language plpgsql security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.staff_of());
begin
  perform private.require(cardinality(own) > 0
    and not exists (select from public.jobs where id = any (p_job_ids) and user_id <> all (own)));
  if cardinality(p_completed_ats) <> cardinality(p_job_ids) then
    raise exception 'one_time_per_job_required';
  end if;
  perform public.complete_job(id, version, at)
    from unnest(p_job_ids, p_completed_ats, p_versions) listed (id, at, version) join public.jobs using (id)
    where status = 'pending';
end $$;

/** For money that came without an invoice, such as cash at the gate. */
create function mark_job_paid_no_invoice(p_job_id uuid) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.staff_of());
  job public.jobs;
  refusal text;
begin
  select * into job from public.jobs where id = p_job_id for no key update;
  perform private.require(case when found then job.user_id = any (own) else cardinality(own) > 0 end);
  refusal := case
    when job.id is null or job.archived then 'not_found'
    when job.payment_status = any (private.money_committed_states())
      then 'already_settled'
    when job.quote_visit_id is not null then 'site_visit'
    when job.invoice_id is not null then 'has_invoice'
    when job.stripe_payment_intent_id is not null then 'has_card_payment'
  end;
  if refusal is not null then
    return json_build_object('marked', false, 'reason', refusal);
  end if;
  update public.jobs set payment_status = 'paid', paid_at = now() where id = job.id;
  return json_build_object('marked', true);
end $$;
