-- Only visits that could have left a weekday when it was switched off tell that their series stays there.

alter table user_schedules add off_since timestamptz;
select private.bound_values('user_schedules');

create function private.note_day_off() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new.off_since := case when new.is_active is false then
    case when old.is_active is false then old.off_since else now() end end;
  return new;
end $$;
create trigger user_schedules_off_since before insert or update on user_schedules
  for each row execute function private.note_day_off();

/** On its weekday, which is off, though its owner could have moved it: it was neither over by then nor invoiced. */
create function private.was_left_on_day_off(visit public.jobs) returns boolean
  language sql stable set search_path = '' as $$
  select not visit.archived and (visit.status <> 'pending' or private.is_untouched(visit)) and exists (
    select from public.user_schedules
    where user_id = visit.user_id and day_of_week = extract(dow from visit.scheduled_date) and is_active is false
      and (visit.scheduled_date < (off_since at time zone private.zone_of(user_id))::date) is not true
      and not exists (select from public.invoices
        where id in (visit.invoice_id, visit.bill_to_invoice_id) and created_at < off_since))
$$;

/**
 * On which day a visit is booked that is due on `due`. `last` is the one before it, or any late one of its series.
 *
 * On a weekday that the owner has switched off, a series goes where its visits were moved to, or stays if they were left
 * there. The rhythm stays too, for when the weekday is worked again. Nobody chose the weekdays of a rhythm that isn't in
 * whole weeks: its visits go to the nearest working day.
 */
create or replace function private.day_to_book(last public.jobs, due date) returns date
  language plpgsql stable set search_path = '' as $$
declare
  days_off integer[] := array(
    select day_of_week from public.user_schedules where user_id = last.user_id and is_active is false);
  step integer := private.frequency_days(last.frequency);
  beside date;
begin
  if extract(dow from due) <> all (days_off) or step = 1 or last.seasonal_plan_id is not null then
    return due;
  end if;
  if step % 7 = 0 then
    select due + days into beside
      from (select (last).* union all select * from private.visits_before(last.id)) visit,
        lateral (select case when scheduled_date = recurrence_anchor_date then 0 else (
          select placed_date - ideal_date from public.orvane_placement_log
          where job_id = visit.id and ideal_date = recurrence_anchor_date and not was_full
          order by created_at desc limit 1) end as days) place
      where (due - recurrence_anchor_date) % 7 = 0 and days is not null
        and (extract(dow from due + days) <> all (days_off) or private.was_left_on_day_off(visit))
      order by recurrence_anchor_date desc limit 1;
  end if;
  return coalesce(beside,
    (select due + days from generate_series(-3, 3) days
      where extract(dow from due + days) <> all (days_off)
      order by abs(days), days desc limit 1),
    due);
end $$;
