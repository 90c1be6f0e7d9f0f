-- Which times of their jobs crew can change. On days without a shift, these times are their paid hours.

-- Times that staff have typed for somebody else's job. No phone of the crew may change them. A trigger writes
-- this table.
create table settled_job_times (
  job_id uuid primary key,
  user_id uuid not null references profiles on delete cascade deferrable,
  started_at timestamptz not null,
  completed_at timestamptz not null,
  constraint settled_job_times_job_id_fkey
    foreign key (job_id, user_id) references jobs (id, user_id) on delete cascade deferrable
);
create index on settled_job_times (user_id);
select private.protect('settled_job_times');

/**
 * Crew can write the times of the last two weeks, unless staff have set them. Other times are ignored or cut,
 * but not refused: they can come with a "Done", which has to count.
 */
create function private.guard_job_times() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  allowed tstzrange := private.hours_open();
  -- Phones' clocks differ.
  latest timestamptz := upper(allowed) + interval '5 minutes';
begin
  if auth.uid() is null then
    return new;
  end if;
  if new.user_id = any (array(select private.staff_of())) then
    -- Only typed hours are settled: `edited_by` names who typed them. A member who completes a job or taps
    -- its timer hasn't looked at the hours.
    if new.status = old.status and new.completed_at > new.started_at and new.assigned_to <> auth.uid()
      and new.edited_by = auth.uid() then
      insert into public.settled_job_times values (new.id, new.user_id, new.started_at, new.completed_at)
        on conflict (job_id) do update set started_at = excluded.started_at, completed_at = excluded.completed_at;
    end if;
    return new;
  end if;

  if new.started_at > latest then
    new.started_at := upper(allowed);
  end if;
  if new.completed_at > latest then
    new.completed_at := upper(allowed);
  end if;
  if new.started_at < lower(allowed) and new.started_at is distinct from old.started_at then
    new.started_at := old.started_at;
  end if;
  if new.status = old.status and new.completed_at > new.started_at + interval '1 day'
    or old.completed_at > old.started_at
      -- If an open job was moved to a later day, crew can replace its times from before the move.
      and (old.status = 'completed'
        or old.scheduled_date <= (old.started_at at time zone private.zone_of(old.user_id))::date)
      and (old.started_at < lower(allowed) or (old.started_at, old.completed_at) in (
        select started_at, completed_at from public.settled_job_times where job_id = old.id
        union all
        select start_at, end_at from public.hours_work_breaks
        where target_kind = 'job_timer' and target_id = old.id::text)) then
    new.started_at := old.started_at;
    new.completed_at := old.completed_at;
  end if;
  return new;
end $$;
create trigger jobs_times before update of started_at, completed_at on jobs
  for each row when ((new.started_at, new.completed_at) is distinct from (old.started_at, old.completed_at))
  execute function private.guard_job_times();
