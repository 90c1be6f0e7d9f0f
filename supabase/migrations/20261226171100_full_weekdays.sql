-- A series whose weekday is full, time after time, goes to the same other one.

/**
 * The day for a new visit of a series that would be booked on `day`: if that is full, one beside it with room, if the
 * business wants that. Who books every Wednesday expects Wednesdays. So nothing else moves a visit, and none goes far.
 */
create or replace function private.day_with_room(visit public.jobs, day date) returns date
  language plpgsql stable set search_path = '' as $$
declare
  step integer := private.frequency_days(visit.frequency);
  reach integer := case when step > 7 then 2 else 1 end;
  today date := private.today_of(visit.user_id);
  days_off integer[] := array(
    select day_of_week from public.user_schedules where user_id = visit.user_id and is_active is false);
begin
  if step < 7 or visit.seasonal_plan_id is not null or visit.fixed_start_time is not null
    -- Today's run has begun. And a series stays on a day off only where its owner left it there.
    or day <= today or extract(dow from day) = any (days_off)
    or not (select auto_clustering_enabled from public.profiles where id = visit.user_id)
    or exists (select from public.clients where id = visit.client_id and preferred_day_of_week is not null)
    or (select has_room from private.room_on(visit, day)) then
    return day;
  end if;
  return coalesce((
    select other from generate_series(-reach, reach) days, lateral (select day + days as other) beside,
      private.room_on(visit, other)
    where has_room and other > today and (other > visit.end_on_date) is not true
      and extract(dow from other) <> all (days_off)
      -- Also one that was called off: the client may be away.
      and not exists (select from public.jobs where client_id = visit.client_id and scheduled_date = other)
    -- Who can't have their own weekday expects the same other one each time.
    order by (
        select count(*) from public.jobs earlier
        where id = any (array(select id from private.visits_before(visit.recurrence_source_id)) || visit.recurrence_source_id)
          and step % 7 = 0 and (other - scheduled_date) % 7 = 0 and private.is_beside_due_day(earlier, as_full => true)) desc,
      is_near desc, abs(days), days desc limit 1), day);
end $$;
