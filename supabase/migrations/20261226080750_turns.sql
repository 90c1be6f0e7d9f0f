-- Each scheduled run serves all businesses. A task that has failed waits before its next try. Otherwise it
-- would come first in every run, and other tasks would never get their turn.

-- The queues of tasks. While another company's service is down, the tasks that need it fail. After the first
-- success, the failed tasks are tried again without waiting.
create table queues (
  name text primary key,
  -- Whether that service seemed to be down in the last run
  is_held_up boolean not null,
  -- The end of the last outage, taken as 30 seconds before the first success. Only tasks that failed before
  -- this time are tried again without waiting.
  back_at timestamptz
);
-- Without a policy, only the server reaches this table.
select private.protect('queues');

/** Runs report here whether the service that their queue needs seems to be down. */
create function note_queue(p_name text, p_is_held_up boolean) returns void
  language sql set search_path = '' as $$
  insert into public.queues as queue (name, is_held_up) values (p_name, p_is_held_up)
    on conflict (name) do update
    set is_held_up = excluded.is_held_up, back_at = case when queue.is_held_up then now() - interval '30 seconds' else queue.back_at end
    where queue.is_held_up <> excluded.is_held_up
$$;

/**
 * Whether a task may be tried again. It has been waiting since `since`, and last failed at `tried_at`. The
 * pause after a failure is as long as the time between the two: a task that fails after 5 minutes is tried
 * again 5 minutes later. But the pause is at least `at_least` and at most `at_most`.
 *
 * After an outage, the first success of another task in the `queue` ends the pause. If there is no other
 * task, only this one can find out that the outage is over. So `at_most` should be short.
 */
create function private.is_turn(since timestamptz, tried_at timestamptz, at_least interval default '1 minute',
    at_most interval default '10 minutes', queue text default null)
  returns boolean
  language sql stable set search_path = '' as $$
  select tried_at is null or tried_at + greatest(at_least, least(tried_at - since, at_most)) <= now()
    or coalesce(tried_at < (select back_at from public.queues where name = queue), false)
$$;

-- The failed tasks of queues whose own tables have no columns for failures
create table setbacks (
  -- The queue, such as "reminder"
  kind text,
  subject uuid,
  since timestamptz not null default now(),
  tried_at timestamptz not null default now(),
  primary key (kind, subject)
);
-- Without a policy, only the server reaches this table.
select private.protect('setbacks');

create function private.may_try(p_kind text, p_subject uuid, at_most interval default '10 minutes') returns boolean
  language sql stable set search_path = '' as $$
  select not exists (
    select from public.setbacks
    where kind = p_kind and subject = p_subject
      and not private.is_turn(since, tried_at, at_most => at_most, queue => kind))
$$;

/** Notes a failure. After a day without a failure, the pauses between tries are short again. */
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
