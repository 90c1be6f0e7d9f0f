-- Clocks members on and off by their visits.

-- When staff delete a member's shift, its day is stored here, so that the shift isn't added again
-- automatically. A shift that a person adds on such a day is still ended automatically.
create table time_entry_auto_suppress (
  business_id uuid references profiles on delete cascade deferrable,
  user_id uuid,
  scheduled_date date,
  primary key (business_id, user_id, scheduled_date)
);

select private.protect('time_entry_auto_suppress', '{business_id, user_id, scheduled_date}');
create policy "staff read" on time_entry_auto_suppress for select
  using (business_id = any (array(select private.staff_of())));
create policy "staff add, for their members" on time_entry_auto_suppress for insert with check (
  business_id = any (array(select private.staff_of())) and private.is_or_was_member(user_id, business_id)
);

/**
 * For each arrival at a job, returns the day of the shift to which it belongs. Null if it wasn't for work:
 * the job was on another day, or was already done. Somebody who comes back after that may only chat. The
 * server decides this, as crew can't read all that is needed.
 */
create function shift_days_of_arrivals(p_job_ids uuid[], p_arrived_ats timestamptz[], p_days date[])
  returns setof date
  language plpgsql stable security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.member_of());
begin
  perform private.require(cardinality(own) > 0);
  return query
    select (
      select shift_day
      from public.jobs j, unnest(array[day, day - 1]) shift_day
      where j.id = arrival.job_id and j.user_id = any (own)
        and (j.worked_on = shift_day or exists (
          select from public.former_jobs former
          where former.job_id = j.id and former.scheduled_date = shift_day and former.created_at > at))
        -- After midnight, a shift that still goes on includes the jobs of its own day. The app's `isOnShift`
        -- has the same hours.
        and (shift_day = day or exists (
          select from public.time_entries shift
          where shift.business_id = j.user_id and shift.user_id = auth.uid() and shift.scheduled_date = shift_day
            and case when shift.clock_out is null then at - shift.clock_in <= interval '12 hours'
              else shift.auto_clock_out and at - shift.clock_out <= interval '4 hours' end))
        -- If the job was completed automatically when a visit ended, the work may go on after that.
        and (j.status = 'completed' and at >= j.completed_at and not exists (
          select from public.job_time_logs
          where job_id = j.id and j.completed_at in (departed_at, corrected_departed_at))) is not true
      order by shift_day desc
      limit 1
    )
    from unnest(p_job_ids, p_arrived_ats, p_days) with ordinality arrival (job_id, at, day, place)
    order by place;
end $$;

/**
 * Lets the caller's shift of a day span all their visits: from the first arrival to the last departure, or
 * without an end if they are at a job again. Times that somebody set by hand stay. After an error, phones go
 * on with the next day only if its code is 22023.
 */
create function auto_clock_merge(
  p_day date, p_arrived timestamptz, p_departed timestamptz, p_open_since timestamptz default null
) returns setof time_entries
  language plpgsql security definer set search_path = '' as $$
declare
  business uuid := public.get_business_id();
  shift public.time_entries;
  last_departure timestamptz;
begin
  perform private.require(business is not null);
  -- `p_day` is the business's day, and its last visit may end on the next day.
  if (case when private.is_stay(p_arrived, null, interval '12 hours')
      then p_day between p_arrived::date - 1 and p_arrived::date + 1
        and least(p_arrived, p_departed, p_open_since) = p_arrived
        and greatest(p_arrived, p_departed, p_open_since) <= p_arrived + interval '2 days' end) is not true then
    raise exception 'auto_clock_invalid_input' using errcode = '22023';
  end if;

  if not exists (select from public.time_entry_auto_suppress
      where business_id = business and user_id = auth.uid() and scheduled_date = p_day) then
    insert into public.time_entries (business_id, user_id, scheduled_date, clock_in, source)
      values (business, auth.uid(), p_day, p_arrived, 'auto')
      on conflict do nothing;
  end if;
  select * into shift from public.time_entries
    where business_id = business and user_id = auth.uid() and scheduled_date = p_day
    for update;
  if not found then
    return;
  end if;

  if shift.source = 'auto' then
    shift.clock_in := least(shift.clock_in, p_arrived);
  end if;
  if shift.clock_out is null or shift.auto_clock_out then
    last_departure := greatest(shift.clock_out, p_departed);
    if coalesce(p_open_since > last_departure, p_open_since is not null) then
      shift.clock_out := null;
      shift.auto_clock_out := false;
    elsif last_departure > shift.clock_in then
      shift.clock_out := last_departure;
      shift.auto_clock_out := true;
    end if;
  end if;
  -- Any write by crew ends the shift by now, also where staff have typed a later end.
  update public.time_entries
    set clock_in = shift.clock_in, clock_out = shift.clock_out, auto_clock_out = shift.auto_clock_out
    where id = shift.id and (clock_in, clock_out, auto_clock_out)
      is distinct from (shift.clock_in, shift.clock_out, shift.auto_clock_out);
  return next shift;
end $$;
