-- Visits that were put on another day, because the day on which they were due is a day off or was full
create table orvane_placement_log (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  job_id uuid not null,
  ideal_date date,
  placed_date date,
  was_full boolean not null default false,
  created_at timestamptz not null default now(),
  constraint orvane_placement_log_job_id_fkey
    foreign key (job_id, user_id) references jobs (id, user_id) on delete cascade deferrable
);
create index on orvane_placement_log (user_id);
create index on orvane_placement_log (job_id);

select private.protect('orvane_placement_log');
create policy "staff read" on orvane_placement_log for select
  using (user_id = any (array(select private.staff_of())));

/**
 * Moves pending visits to other days, without the rest of their series. Returns how many were moved. A visit
 * stays where it is if it is paid or no longer on `source_date`, or if the new day is past. A `day_off_move`
 * was planned by the app, not by a member, so it also leaves out seasonal, daily and invoiced visits.
 */
create function bulk_move_jobs(p_business_id uuid, p_moves json) returns integer
  language plpgsql security definer set search_path = '' as $$
declare
  today date;
  moved_count integer;
begin
  perform private.require(p_business_id = any (array(select private.staff_of())));
  if json_array_length(p_moves) > 5000 then
    raise exception 'Too many visits to move at once';
  end if;
  perform private.lock_series(p_business_id);
  today := private.today_of(p_business_id);

  with moved as (
    update public.jobs j
    set scheduled_date = wanted.scheduled_date, sort_order = coalesce(wanted.sort_order, j.sort_order)
    from json_to_recordset(p_moves)
      as wanted (id uuid, scheduled_date date, sort_order integer, source_date date, day_off_move boolean)
    where j.id = wanted.id and j.user_id = p_business_id and j.status = 'pending' and not j.archived
      and j.payment_status <> all (private.settled_or_settling_states())
      and wanted.scheduled_date >= today and isfinite(wanted.scheduled_date)
      and wanted.scheduled_date is distinct from j.scheduled_date
      and (wanted.source_date is null or wanted.source_date = j.scheduled_date)
      and (wanted.day_off_move is not true
        or wanted.source_date is not null and j.payment_status <> 'invoiced'
          and j.frequency is distinct from 'Daily'
          and num_nonnulls(j.seasonal_plan_id, j.invoice_id, j.bill_to_invoice_id) = 0)
    returning j.id, j.scheduled_date, j.recurrence_anchor_date, wanted.day_off_move, wanted.source_date
  ), logged as (
    insert into public.orvane_placement_log (user_id, job_id, ideal_date, placed_date)
    select p_business_id, id, recurrence_anchor_date, scheduled_date from moved
    -- Log the move if the visit was on its due day, or had left it because of an earlier day off. Later
    -- visits of its series are then booked on the same weekday.
    where day_off_move and (source_date = recurrence_anchor_date or exists (
      select from public.orvane_placement_log
      where job_id = moved.id and ideal_date = recurrence_anchor_date and placed_date = source_date and not was_full))
  )
  select count(*) into moved_count from moved;
  return moved_count;
end $$;

/**
 * Moves visits for a member, without the rest of their series. Returns the moved ones. Each row of `p_moves`
 * has a visit as the member saw it. If the visit has changed since, it isn't moved. When a move is undone,
 * the row also restores whether the client had been told the day.
 */
create function move_visits(p_moves json) returns setof public.jobs
  -- Not `security definer`, so that the rules for a member's own changes apply.
  language sql set search_path = '' as $$
  update public.jobs j
  set scheduled_date = wanted.to_date, sort_order = wanted.to_sort,
    confirmation_sent_at = coalesce(wanted.confirmation_sent_at, j.confirmation_sent_at),
    email_status = coalesce(wanted.email_status, j.email_status)
  from json_to_recordset(p_moves) as wanted (id uuid, to_date date, to_sort integer, updated_at timestamptz,
    scheduled_date date, status text, payment_status text, invoice_id uuid, confirmation_sent_at timestamptz, email_status text)
  where j.id = wanted.id and not j.archived
    and (j.updated_at, j.scheduled_date, j.status, j.payment_status, j.invoice_id) is not distinct from
      (wanted.updated_at, wanted.scheduled_date, wanted.status, wanted.payment_status, wanted.invoice_id)
  returning j.*
$$;
