-- Changes one series of a frequency change, or puts it back. The caller holds `private.lock_series`.

create function private.lock_head(business uuid, head_id uuid) returns public.jobs
  language plpgsql set search_path = '' as $$
declare
  head public.jobs;
begin
  select * into head from public.jobs where id = head_id and user_id = business for no key update;
  perform from public.jobs where id = any (array(select id from private.visits_after(head.id))) for no key update;
  return head;
end $$;

/** `groups` maps the name of each group to the ids of its visits. */
create function private.fingerprints_of(groups jsonb) returns jsonb
  language sql stable set search_path = '' as $$
  select jsonb_object_agg(key, private.fingerprint_of(
    array(select j from public.jobs j where id = any (array(select jsonb_array_elements_text(value)::uuid)))))
  from jsonb_each(groups)
$$;

/** The minutes of the day that the visit takes; null without a locked time. */
create function private.locked_minutes(visit public.jobs) returns int4range
  language sql immutable set search_path = '' as $$
  select int4range(start, start + private.work_minutes(visit.duration_minutes))
  from regexp_match(visit.fixed_start_time, '^([0-9]{1,2}):([0-9][0-9])') clock,
    lateral (select clock[1]::integer * 60 + clock[2]::integer as start) minutes
  where start is not null
$$;

/** Whether the crew has another visit on the planned day whose locked time overlaps the head's. */
create function private.has_lock_clash(item public.frequency_change_items, head public.jobs) returns boolean
  language plpgsql stable set search_path = '' as $$
begin
  return head.fixed_start_time is not null and item.planned_date <> head.scheduled_date and exists (
    select from public.jobs other
    where user_id = head.user_id and scheduled_date = item.planned_date and status = 'pending' and not archived
      and array[coalesce(assigned_to, user_id), helper_id]
        && array[coalesce(head.assigned_to, head.user_id), head.helper_id]
      and private.locked_minutes(other) && private.locked_minutes(head)
      -- Ignore series that are still to be changed, such as this one, as they may leave that day.
      and not exists (select from public.frequency_change_items
        where change_id = item.change_id and status = 'waiting'
          and (head_job_id = other.id or head_job_id in (select id from private.visits_before(other.id)))));
end $$;

/** Gives one series its new date and frequency. Returns null, or why it is refused. */
create function private.change_series(change public.frequency_changes, item public.frequency_change_items)
  returns text
  language plpgsql set search_path = '' as $$
declare
  head public.jobs := private.lock_head(change.business_id, item.head_job_id);
  later public.jobs[] := private.later_visits(head.id);
  former json := (select json_agg(visit) from private.visits_from(head.id) visit);
  touched jsonb;
  today date := private.today_of(change.business_id);
  stays boolean := head.scheduled_date = item.planned_date;
  refusal text;
begin
  refusal := coalesce(
    case
      when head.id is null or head.archived then 'gone'
      when head.status <> 'pending' then 'not_open'
    end,
    private.rhythm_block(head, later),
    case
      when item.planned_date < today then 'invalid_date'
      when head.scheduled_date = today and not stays then 'due_today'
      when head.scheduled_date < today or private.fingerprint_of(head || later) <> item.fingerprint
        then 'changed_since'
    end,
    private.frequency_block(head, later),
    case
      when private.frequency_name(head.frequency) = change.target_frequency then 'no_change'
      when item.planned_date > head.end_on_date then 'series_ends'
      when private.has_lock_clash(item, head) then 'lock_clash'
    end);
  if refusal is not null then
    return refusal;
  end if;

  perform private.hold_versions(stays);
  perform private.restart_series(head, item.planned_date, change.target_frequency,
    -- A visit that moves goes to the end of the new day's run, and its client has to be told again.
    case when stays then '{}' else json_build_object(
      'sort_order', (select coalesce(max(sort_order), 0) + 1 from public.jobs
        where user_id = head.user_id and scheduled_date = item.planned_date and not archived),
      'start_time', null, 'confirmation_sent_at', null, 'email_status', null, 'resend_message_id', null) end);
  perform private.hold_versions(false);

  -- If one of these visits changes, `put_back_series` refuses to restore the series. It returns the key, such
  -- as "next_visit_changed", as the reason.
  touched := jsonb_build_object('next_visit_changed', array[head.id],
    'future_visit_changed', array(select id from private.visits_after(head.id)),
    'old_visit_changed', array(select id from public.jobs where id in (select id from unnest(later)) and archived));
  update public.frequency_change_items
    set old_frequency = private.frequency_name(head.frequency), undo_state = json_build_object(
      'visits', former, 'touched', touched, 'fingerprints', private.fingerprints_of(touched),
      'crew', array(select distinct unnest(array[assigned_to, helper_id]) from unnest(head || later)))
    where id = item.id;
  return null;
end $$;

/** Gives a changed series its old frequency and its old visits again. Returns null, or why it is refused. */
create function private.put_back_series(business uuid, item public.frequency_change_items) returns text
  language plpgsql set search_path = '' as $$
declare
  undo jsonb := item.undo_state;
  head public.jobs := private.lock_head(business, item.head_job_id);
  was public.jobs := json_populate_record(head, item.undo_state -> 'visits' -> 0);
  refusal text;
begin
  refusal := coalesce(
    (select key from jsonb_each(private.fingerprints_of(undo -> 'touched'))
      where value <> undo -> 'fingerprints' -> key order by key = 'next_visit_changed' desc limit 1),
    case
      -- The series may have got new visits since. If somebody edited them, it can't be put back either.
      when private.frequency_block(json_populate_record(head, head.agreed), private.later_visits(head.id))
        <> 'series_ends' then 'future_visit_changed'
      when was.scheduled_date < private.today_of(business) then 'date_passed'
    end);
  if refusal is not null then
    return refusal;
  end if;

  -- Take out deleted visits too: they may have another place in the series now.
  perform private.take_off_series(array(select id from private.visits_from(head.id) where id <> head.id), '-infinity');
  for was in select * from json_populate_recordset(null::public.jobs, item.undo_state -> 'visits') loop
    update public.jobs set archived = was.archived where id = was.id;
    -- Use the head's address: it may have been corrected while the other visits were off the calendar.
    perform private.put_visit(private.with_columns(was, head, '{location_address, lat, lng}'));
    delete from public.notices where user_id = business and kind = 'visit' and about = was.id::text;
  end loop;
  was := json_populate_record(head, item.undo_state -> 'visits' -> 0);
  if was.scheduled_date <> head.scheduled_date then
    -- If the client has been told the new day, the old confirmation no longer holds.
    update public.jobs set start_time = was.start_time, (confirmation_sent_at, email_status, resend_message_id) = (
        select was.confirmation_sent_at, was.email_status, was.resend_message_id
        where num_nonnulls(head.confirmation_sent_at, head.email_status) = 0)
      where id = head.id;
  end if;
  -- `grow_series` makes sure that at least one visit comes after the given one. If the head was the last
  -- visit of its series, passing the head would add another. So pass the visit before the head.
  perform private.grow_series(coalesce(head.recurrence_source_id, head.id));
  return null;
end $$;
