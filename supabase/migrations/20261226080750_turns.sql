-- Each scheduled run serves all businesses. What has failed waits longer each time: otherwise it would come first in
-- every run, and the others would never get their turn.

-- While another company's service is down, all that needs it fails. After the first success, the rest is tried at once.
create table queues (
  name text primary key,
  -- In its last run nothing got through.
  is_held_up boolean not null,
  -- 30 seconds before something got through again. What failed earlier is tried at once; what failed since has its own
  -- reason.
  back_at timestamptz
);
-- Without a policy only the server reaches it.
select private.protect('queues');

/** Each run calls this, with `p_is_held_up` if nothing got through. */
create function note_queue(p_name text, p_is_held_up boolean) returns void
  language sql set search_path = '' as $$
  insert into public.queues as queue (name, is_held_up) values (p_name, p_is_held_up)
    on conflict (name) do update
    set is_held_up = excluded.is_held_up, back_at = case when queue.is_held_up then now() - interval '30 seconds' else queue.back_at end
    where queue.is_held_up <> excluded.is_held_up
$$;

/**
 * Whether something may be tried again that has waited since `since` and last failed at `tried_at`. The pause is as
 * long as it had waited by then, and ends at once when its queue moves again. It is never long: there may be nothing
 * else in the queue whose success would end it.
 */
create function private.is_turn(since timestamptz, tried_at timestamptz, at_least interval default '1 minute',
    at_most interval default '10 minutes', queue text default null)
  returns boolean
  language sql stable set search_path = '' as $$
  select tried_at is null or tried_at + greatest(at_least, least(tried_at - since, at_most)) <= now()
    or coalesce(tried_at < (select back_at from public.queues where name = queue), false)
$$;

-- Failures in the queues that don't note them in their own rows
create table setbacks (
  -- The queue, such as "reminder"
  kind text,
  subject uuid,
  since timestamptz not null default now(),
  tried_at timestamptz not null default now(),
  primary key (kind, subject)
);
-- Without a policy only the server reaches it.
select private.protect('setbacks');

create function private.may_try(p_kind text, p_subject uuid, at_most interval default '10 minutes') returns boolean
  language sql stable set search_path = '' as $$
  select not exists (
    select from public.setbacks
    where kind = p_kind and subject = p_subject
      and not private.is_turn(since, tried_at, at_most => at_most, queue => kind))
$$;

/** Notes a failure. After a day without one, the pauses begin anew. */
create function note_setback(p_kind text, p_subject uuid) returns void
  language sql set search_path = '' as $$
  insert into public.setbacks as known (kind, subject) values (p_kind, p_subject)
    on conflict (kind, subject) do update
    set tried_at = now(), since = case when known.tried_at > now() - interval '1 day' then known.since else now() end
$$;

select cron.schedule('forget-setbacks', '39 16 * * *', $$
  delete from public.setbacks where tried_at < now() - interval '1 day' $$);

revoke execute on function note_queue, note_setback from public, anon, authenticated;
grant execute on function note_queue, note_setback to service_role;
