-- A series that was deleted from a visit on doesn't come back, whatever is done with the visits that are left.

/** The visits before this one in its series. */
create or replace function private.visits_before(visit_id uuid) returns setof public.jobs
  language sql stable set search_path = '' as $$
  with recursive earlier (id, source_id) as (
    select id, recurrence_source_id from public.jobs where id = visit_id
    union
    select j.id, j.recurrence_source_id from earlier join public.jobs j on j.id = earlier.source_id
  )
  select j.* from earlier join public.jobs j using (id) where id <> visit_id
$$;

/** Archives a visit, and all that follow if the series ends here. Else the series closes over the gap. */
create or replace function private.archive_visit(visit public.jobs, ends_series boolean) returns void
  language plpgsql set search_path = '' as $$
declare
  postponed_id uuid;
  next_id uuid;
  kept_ids uuid[] := '{}';
  kept_id uuid;
  last_left public.jobs;
  last_day date;
begin
  if ends_series then
    -- Earlier visits that were moved behind this one follow it too.
    for postponed_id in select id from private.visits_before(visit.id) earlier
        where scheduled_date > visit.scheduled_date and private.is_untouched(earlier) loop
      perform private.archive_visit(earlier, ends_series => false)
        from public.jobs earlier where id = postponed_id;
    end loop;
    select kept into kept_ids
      from private.sweep_visits(visit, visit.scheduled_date - 1, detach_all => false);
  else
    -- Now, as a series goes on from its last visit.
    perform private.grow_series(visit.id);
    select id into next_id from public.jobs where user_id = visit.user_id and recurrence_source_id = visit.id;
  end if;

  select * into visit from public.jobs where id = visit.id;
  update public.jobs
    set archived = true,
      end_on_date = case when next_id is null then recurrence_anchor_date - 1 else end_on_date end
    where id = visit.id;
  perform private.hold_versions(true);
  if next_id is not null then
    update public.jobs set recurrence_source_id = visit.recurrence_source_id where id = next_id;
  else
    select * into last_left from public.jobs where id = visit.recurrence_source_id;
    last_day := coalesce(last_left.recurrence_anchor_date + private.frequency_days(last_left.frequency),
      visit.recurrence_anchor_date) - 1;
    foreach kept_id in array kept_ids loop
      update public.jobs set recurrence_source_id = last_left.id where id = kept_id returning * into last_left;
    end loop;
    -- Or visits would come back as soon as the last one left is done, or another changed for all that follow.
    update public.jobs set end_on_date = last_day
      where id = last_left.id or id in (select id from private.visits_before(last_left.id));
  end if;
  perform private.hold_versions(false);
end $$;

/** A phone without a network books the next visit of a series itself, which may have ended since. */
create or replace function private.drop_visit_after_end() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.jobs
      where id = new.recurrence_source_id and (frequency is null
        or recurrence_anchor_date + private.frequency_days(frequency) > end_on_date)) then
    new.archived := true;
  end if;
  return new;
end $$;
-- By its name it runs before `jobs_tidy`, which takes the links off archived visits.
create or replace trigger jobs_after_end before insert on jobs
  for each row when (new.recurrence_source_id is not null) execute function private.drop_visit_after_end();
