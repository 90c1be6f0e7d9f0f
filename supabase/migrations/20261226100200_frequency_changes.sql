-- Starts, pauses and ends frequency changes. The app asks for each step, and so does a scheduled job, as the
-- app may be closed.

/** Returns the change. Throws unless the caller is owner or office of its business. */
create function private.own_frequency_change(change_id uuid) returns public.frequency_changes
  language plpgsql stable set search_path = '' as $$
declare
  change public.frequency_changes;
begin
  select * into change from public.frequency_changes
    where id = change_id and business_id = any (array(select private.staff_of()));
  perform private.require(found);
  return change;
end $$;

create function private.frequency_change_state(change uuid, is_busy boolean default false) returns jsonb
  language sql stable set search_path = '' as $$
  select to_jsonb(counts) || jsonb_build_object('change_id', id, 'status', status, 'busy', is_busy,
    -- Always false, as `pause_frequency_change` waits until the running step has ended
    'pausing', false,
    'paused_reason', paused_reason, 'crew_notice', crew_notice, 'target_frequency', target_frequency,
    'date_rule', date_rule)
  from public.frequency_changes, (
    select count(*) as total,
      count(*) filter (where status = 'changed') as changed,
      count(*) filter (where status = 'not_changed') as not_changed,
      count(*) filter (where status = 'put_back') as put_back,
      count(*) filter (where status = 'waiting') as waiting,
      count(*) filter (where status = 'changed' and put_back_refused is null) as left_to_try
    from public.frequency_change_items where change_id = change) counts
  where id = change
$$;

/** Ends the change. `run-frequency-changes` notifies the crew. */
create function private.end_frequency_change(change public.frequency_changes) returns void
  language plpgsql set search_path = '' as $$
declare
  notices json := (
    select json_object_agg(user_id, 'waiting') from public.business_members
    where business_id = change.business_id and is_active and user_id not in (business_id, change.started_by)
      and user_id::text in (select json_array_elements_text(undo_state -> 'crew')
        from public.frequency_change_items where change_id = change.id and status = 'changed'));
begin
  update public.frequency_change_items set status = 'not_changed', reason = 'left_by_owner'
    where change_id = change.id and status = 'waiting';
  update public.frequency_changes
    set status = 'finished', paused_reason = null, crew_notice = coalesce(notices, '{}'),
      is_notice_due = notices is not null
    where id = change.id;
  if notices is not null then
    perform private.call_function('run-frequency-changes');
  end if;
end $$;

/** Changes up to ten of the waiting series. More would hold up the business's other edits of series. */
create function advance_frequency_change(p_change_id uuid) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  change public.frequency_changes;
  item public.frequency_change_items;
  refusal text;
  stop_reason text;
begin
  select * into change from public.frequency_changes where id = p_change_id for no key update skip locked;
  if change.status is distinct from 'running' then
    return private.frequency_change_state(p_change_id, is_busy => change.id is null);
  end if;

  if not exists (select from public.business_members
      where business_id = change.business_id and user_id = change.started_by and is_active
        and role <> 'operator') then
    stop_reason := 'no_permission';
  else
    perform private.lock_series(change.business_id);
    for item in select * from public.frequency_change_items
        where change_id = change.id and status = 'waiting' order by client_name, id limit 10 loop
      begin
        refusal := private.change_series(change, item);
      exception
        when deadlock_detected or lock_not_available then
          refusal := 'busy';
        when others then
          raise warning 'Frequency change % is paused: %', change.id, sqlerrm;
          stop_reason := 'error';
          exit;
      end;
      update public.frequency_change_items
        set status = case when refusal is null then 'changed' else 'not_changed' end, reason = refusal
        where id = item.id;
    end loop;
  end if;

  if stop_reason is not null then
    update public.frequency_changes set status = 'paused', paused_reason = stop_reason where id = change.id;
  elsif not exists (select from public.frequency_change_items where change_id = change.id and status = 'waiting') then
    perform private.end_frequency_change(change);
  end if;
  return private.frequency_change_state(change.id);
end $$;
revoke execute on function advance_frequency_change from public, anon, authenticated;
grant execute on function advance_frequency_change to service_role;

/**
 * Starts a change and returns its id; null if the request is invalid. A repeated call returns the same. If
 * `refused` is true, the id is that of another change.
 */
create function start_frequency_change(p_request_id uuid, p_target text, p_rule text, p_items json) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  business uuid := private.business_to_plan();
  digest text := md5(jsonb_build_array(p_target, p_rule, p_items)::text);
  change public.frequency_changes;
begin
  if (private.frequency_name(p_target) = p_target and p_rule in ('fit', 'keep') and p_request_id is not null
    and case when json_typeof(p_items) = 'array' then json_array_length(p_items) between 1 and 5000 end)
    is not true then
    return json_build_object('change_id', null, 'refused', false);
  end if;

  perform private.lock_series(business);
  select * into change from public.frequency_changes
    where business_id = business and (request_id = p_request_id or status <> 'finished')
    order by request_id = p_request_id desc limit 1;
  if found then
    return json_build_object('change_id', change.id,
      'refused', (change.request_id, change.request_digest) is distinct from (p_request_id, digest));
  end if;

  insert into public.frequency_changes (business_id, request_id, request_digest, started_by, target_frequency,
      date_rule)
    values (business, p_request_id, digest, auth.uid(), p_target, p_rule)
    returning * into change;
  insert into public.frequency_change_items (change_id, root_job_id, head_job_id, planned_date, fingerprint,
      old_frequency, client_name, service_type)
    select change.id, sent.root_job_id, sent.head_job_id, sent.planned_date, sent.fingerprint,
      private.frequency_name(head.frequency), client.name, head.service_type
    from json_populate_recordset(null::public.frequency_change_items, p_items) sent
    left join public.jobs head on head.id = sent.head_job_id and head.user_id = business
    left join public.clients client on client.id = head.client_id;
  return json_build_object('change_id', change.id, 'refused', false);
end $$;

create function process_frequency_change(p_change_id uuid) returns json
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.own_frequency_change(p_change_id);
  return public.advance_frequency_change(p_change_id);
end $$;

create function get_frequency_change(p_change_id uuid) returns json
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.own_frequency_change(p_change_id);
  return private.frequency_change_state(p_change_id) || jsonb_build_object('items', array(
    select to_jsonb(item) - '{change_id, planned_date, fingerprint, undo_state}'::text[]
    from public.frequency_change_items item where change_id = p_change_id order by client_name, id));
end $$;

create function pause_frequency_change(p_change_id uuid) returns json
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.own_frequency_change(p_change_id);
  update public.frequency_changes set status = 'paused' where id = p_change_id and status = 'running';
  return private.frequency_change_state(p_change_id);
end $$;

/**
 * Resumes a paused change, now with the caller's rights. `p_items` has new dates for the waiting series; a
 * series that isn't in it keeps its frequency. Without `p_items`, all planned dates stay.
 */
create function resume_frequency_change(p_change_id uuid, p_items json default null) returns json
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.own_frequency_change(p_change_id);
  update public.frequency_changes set status = 'running', paused_reason = null, started_by = auth.uid()
    where id = p_change_id and status = 'paused'
      and case when json_typeof(p_items) = 'array' then json_array_length(p_items) <= 5000 else true end;
  if found and json_typeof(p_items) <> 'null' then
    with planned as (
      update public.frequency_change_items item
      set head_job_id = sent.head_job_id, planned_date = sent.planned_date, fingerprint = sent.fingerprint
      from json_populate_recordset(null::public.frequency_change_items, p_items) sent
      where item.change_id = p_change_id and item.status = 'waiting' and item.root_job_id = sent.root_job_id
      returning item.id)
    update public.frequency_change_items set status = 'not_changed', reason = 'left_by_owner'
      where change_id = p_change_id and status = 'waiting' and id not in (select id from planned);
    if not exists (select from public.frequency_change_items where change_id = p_change_id and status = 'waiting') then
      perform private.end_frequency_change(private.own_frequency_change(p_change_id));
    end if;
  end if;
  return private.frequency_change_state(p_change_id);
end $$;

/** Ends a paused change. Series that were already changed stay so. */
create function finish_frequency_change(p_change_id uuid) returns json
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.own_frequency_change(p_change_id);
  perform from public.frequency_changes where id = p_change_id and status = 'paused' for no key update;
  if found then
    perform private.end_frequency_change(private.own_frequency_change(p_change_id));
  end if;
  return private.frequency_change_state(p_change_id);
end $$;

/** Tries to put back up to 50 series of a finished change. Call it until `left_to_try` is 0. */
create function put_back_frequency_change(p_change_id uuid, p_item_ids uuid[] default null) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  change public.frequency_changes := private.own_frequency_change(p_change_id);
  item public.frequency_change_items;
  refusal text;
begin
  perform private.lock_series(change.business_id);
  for item in select * from public.frequency_change_items
      where change_id = change.id and change.status = 'finished' and status = 'changed'
        and put_back_refused is null and (p_item_ids is null or id = any (p_item_ids))
      order by client_name, id limit 50 loop
    refusal := private.put_back_series(change.business_id, item);
    update public.frequency_change_items
      set status = case when refusal is null then 'put_back' else status end, put_back_refused = refusal
      where id = item.id;
  end loop;
  return private.frequency_change_state(p_change_id);
end $$;

create function acknowledge_frequency_change(p_change_id uuid) returns json
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.own_frequency_change(p_change_id);
  update public.frequency_changes set acknowledged_at = now()
    where id = p_change_id and status = 'finished' and acknowledged_at is null;
  return private.frequency_change_state(p_change_id);
end $$;

select cron.schedule('run-frequency-changes', '* * * * *', $$
  select private.call_function('run-frequency-changes')
  where exists (select from public.frequency_changes where status = 'running' or is_notice_due)
$$);
