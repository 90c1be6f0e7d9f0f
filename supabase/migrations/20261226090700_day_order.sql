/** Numbers the listed visits of the day from 1, in the listed order. Other visits keep their numbers. */
create function set_day_order(p_target_date date, p_ordered_ids uuid[]) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.staff_of());
begin
  perform private.require(cardinality(own) > 0);
  -- Without this lock, two phones that sort the same day could block each other.
  perform private.lock_series(business) from unnest(own) business order by business;
  update public.jobs j set sort_order = place
    from (
      select id, row_number() over (order by min(ordinality)) as place
      from unnest(p_ordered_ids) with ordinality listed (id, ordinality) join public.jobs using (id)
      where scheduled_date = p_target_date and user_id = any (own)
      group by id
    ) listed
    where j.id = listed.id;
end $$;

/** Moves a visit to the place `p_insert_index`, counted from 0, among all visits of its day. */
create function reorder_jobs_for_day(p_target_date date, p_job_id uuid, p_insert_index integer) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  business uuid := (select user_id from public.jobs where id = p_job_id and scheduled_date = p_target_date);
begin
  perform private.require(business = any (array(select private.staff_of())));
  perform private.lock_series(business);
  perform public.set_day_order(p_target_date, array(
    select id
    from (
      select id, row_number() over (order by coalesce(sort_order, 0), created_at, id) - 1 as place
      from public.jobs
      where user_id = business and scheduled_date = p_target_date and not archived and id <> p_job_id
      union all select p_job_id, p_insert_index - 0.5
    ) run
    order by place));
end $$;
