/**
 * Puts a helper on the day's run of the member `p_owner_id`, or removes the helpers if `p_helper_id` is null.
 * Unassigned visits belong to the run of the business's owner. Returns how many visits changed.
 */
create function bulk_assign_helper(
  p_business_id uuid, p_scheduled_date date, p_owner_id uuid,
  p_helper_id uuid default null, p_overwrite boolean default false
) returns integer
  language plpgsql security definer set search_path = '' as $$
declare
  run uuid[];
begin
  perform private.require(p_business_id = any (array(select private.staff_of())));
  -- Check this here, as a trigger would also refuse offline bookings for a member who was switched off since.
  if p_helper_id = p_owner_id then
    raise exception 'helper_id cannot be the owner';
  end if;
  if p_helper_id is not null and not private.is_active_member(p_helper_id, p_business_id) then
    raise exception 'helper_id is not an active member';
  end if;

  perform private.lock_series(p_business_id);
  run := array(select id from public.jobs
    where user_id = p_business_id and scheduled_date = p_scheduled_date and status = 'pending' and not archived
      and coalesce(assigned_to, user_id) = p_owner_id
      and coalesce(payment_status, 'unpaid') <> all (private.settled_or_settling_states())
      and helper_id is distinct from p_helper_id
      and (p_helper_id is null or helper_id is null or p_overwrite)
    for no key update);
  perform private.update_visit(visit, json_build_object('helper_id', p_helper_id,
      'assigned_to', case when p_helper_id is null then assigned_to else p_owner_id end))
    from public.jobs visit where id = any (run);
  return cardinality(run);
end $$;

/**
 * Gives a member all unassigned visits from today on, with their series, and returns the visits. If the app
 * assigned these visits itself, the later ones of their series would still be unassigned.
 */
create function assign_unassigned_jobs(p_business_id uuid, p_member_id uuid) returns setof jobs
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.require(p_business_id = any (array(select private.staff_of())));
  perform private.lock_series(p_business_id);
  if not private.is_active_member(p_member_id, p_business_id) then
    raise exception 'assigned_to is not an active member';
  end if;
  -- If a single visit of an unassigned series was given to somebody, the later ones still go to the member.
  update public.jobs
    set agreed = (select json_object_agg(key, case key when 'assigned_to' then to_json(p_member_id) else value end)
      from json_each(agreed))
    where user_id = p_business_id and status = 'pending' and agreed::jsonb -> 'assigned_to' = 'null';
  return query
    with given as (
      update public.jobs set assigned_to = p_member_id
      where user_id = p_business_id and assigned_to is null and status = 'pending'
        and scheduled_date >= private.today_of(p_business_id)
        -- Change the deleted visits of a series too, as later visits may be booked with their values.
        and (frequency is not null or not archived)
      returning *)
    select * from given where not archived;
end $$;
