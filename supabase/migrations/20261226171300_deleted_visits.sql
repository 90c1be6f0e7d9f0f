-- Days of deleted visits stay free in each later rhythm, not only in the next one.

/**
 * Books the visits that are missing at the end of this one's series, up to so many days from today, and at least one
 * from today on: a quarterly series would end otherwise. Answers the last one. Done again, it adds nothing.
 *
 * Days before today are left out, but for the last of them: after the winter, one tap on "Done" would book
 * all the weeks in which nobody mowed. `from_the_start` counts them all: visits of a series that began on a
 * phone without a network may be done already, and come right after.
 *
 * `former` are the visits that were booked in another rhythm. On each day holds what had been agreed for that time, and
 * one of them goes there that lay before it, at best one that has something for itself. `until` is the day from which yet
 * another rhythm was agreed.
 */
create or replace function private.grow_series(visit_id uuid, days_ahead integer default 56,
    from_the_start boolean default false, former public.jobs[] default '{}', until date default null)
  returns public.jobs
  language plpgsql security definer set search_path = '' as $$
declare
  last public.jobs;
  pattern public.jobs;
  moved public.jobs;
  season_visits integer;
  today date;
  -- The next visit is due on this day, and booked on that one.
  due date;
  day date;
  step integer;
  number integer;
  called_off record;
  has_next boolean := false;
begin
  perform private.lock_series(user_id) from public.jobs where id = visit_id;
  for last in select * from private.visits_from(visit_id) loop
    today := coalesce(today, private.today_of(last.user_id));
    has_next := has_next or last.id <> visit_id and last.scheduled_date >= today and private.is_untouched(last);
  end loop;
  -- Locked, so that a client who is being archived gets no visits after theirs were taken off.
  perform from public.clients where id = last.client_id and not archived for share;
  if not found then
    return last;
  end if;
  if last.seasonal_plan_id is not null then
    select total_visits into season_visits from public.seasonal_plans
      where id = last.seasonal_plan_id and billing_status <> 'cancelled';
    if not found then
      return last;
    end if;
  end if;

  loop
    step := private.frequency_days(last.frequency);
    due := last.recurrence_anchor_date + step;
    number := coalesce(last.visit_number, 1) + 1;
    if due < today and season_visits is null and not from_the_start then
      due := due + (today - due) / step * step;
    end if;
    loop
      select * into pattern from unnest(former) where recurrence_anchor_date <= due
        order by recurrence_anchor_date desc limit 1;
      if not found then
        pattern := last;
      end if;
      pattern := json_populate_record(pattern, pattern.agreed);
      day := private.day_to_book(last, due);
      -- The client needs no second visit on the day of one with work or money, which stays whatever its series does.
      exit when not exists (select from public.jobs j
        where client_id = last.client_id and scheduled_date = day and not archived
          and private.service_key(service_type) is not distinct from private.service_key(pattern.service_type)
          and property_id is not distinct from pattern.property_id and not private.is_untouched(j));
      due := due + step;
      number := number + 1;
    end loop;
    -- This rhythm has no visits on the days of some that were deleted. They stay in the chain, as the next one may have.
    for called_off in
      select id, scheduled_date, recurrence_source_id from public.jobs
      where id = any (array(select id from unnest(former) where archived and frequency is not null))
        and recurrence_source_id is null and scheduled_date < day
      order by scheduled_date
    loop
      called_off.recurrence_source_id := last.id;
      last := private.put_visit(json_populate_record(last, row_to_json(called_off)));
    end loop;
    exit when due is null
      or due >= until
      or due > last.end_on_date
      or number > last.end_after_visits
      or number > season_visits
      or until is null and due > today + days_ahead and has_next
        and not exists (select from unnest(former) where recurrence_anchor_date > last.recurrence_anchor_date);
    -- One that was deleted stays so on its day.
    select * into moved from unnest(former) one
      where case when archived then scheduled_date = day
        else recurrence_anchor_date > last.recurrence_anchor_date and recurrence_anchor_date <= due
          and private.is_untouched(one) end
      order by archived desc, private.has_own(one) desc, recurrence_anchor_date desc limit 1;
    last := private.book_next(last, due, day, number, pattern, moved);
    has_next := has_next or day >= today;
  end loop;
  return last;
end $$;
