-- Scheduled jobs and calls of functions need these extensions. On this machine, `local/platform` stands in for them.
do $$ begin
  if to_regnamespace('cron') is null then
    create extension pg_cron;
  end if;
  if to_regnamespace('net') is null then
    create extension pg_net schema extensions;
  end if;
end $$;

/**
 * Calls an edge function after the transaction is committed, without waiting for it. The secret key tells the
 * function who calls. Does nothing until the vault holds `project_url` and `secret_key`. A transaction calls
 * each function only once: the function looks up by itself what there is to do.
 */
create function private.call_function(function_name text) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  called text := coalesce(current_setting('private.called_functions', true), '');
begin
  if function_name = any (string_to_array(called, ' ')) then
    return;
  end if;
  perform set_config('private.called_functions', concat_ws(' ', called, function_name), true);
  -- If a function doesn't answer, all later calls wait until this timeout has passed.
  perform net.http_post(
    url := address.decrypted_secret || '/functions/v1/' || function_name,
    headers := jsonb_build_object('Content-Type', 'application/json', 'apikey', secret.decrypted_secret),
    timeout_milliseconds := 10000)
  from vault.decrypted_secrets address, vault.decrypted_secrets secret
  where address.name = 'project_url' and secret.name = 'secret_key';
end $$;
revoke execute on function private.call_function from public, anon, authenticated;

-- Edge functions that are running, so that none is started a second time
create table function_runs (
  name text primary key,
  begun_at timestamptz not null default now(),
  -- If true, `end_run` calls the function once more, as the run may have missed the newest work.
  was_called_again boolean not null default false
);
-- Without a policy, only the server reaches this table.
select private.protect('function_runs');

/** Returns when this run began, or null if another is under way. After two minutes, a run counts as ended. */
create function begin_run(p_name text) returns timestamptz
  language sql set search_path = '' as $$
  insert into public.function_runs as run (name) values (p_name)
    on conflict (name) do update set
      was_called_again = run.begun_at > now() - interval '2 minutes',
      begun_at = case when run.begun_at > now() - interval '2 minutes' then run.begun_at else now() end
    returning case when not was_called_again then begun_at end
$$;

/** `p_is_cut` says that the run has reached its limit, with work left to do. */
create function end_run(p_name text, p_begun_at timestamptz, p_is_cut boolean) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  was_called_again boolean;
begin
  delete from public.function_runs run where name = p_name and begun_at = p_begun_at
    returning run.was_called_again into was_called_again;
  if was_called_again or p_is_cut then
    perform private.call_function(p_name);
  end if;
end $$;

revoke execute on function begin_run, end_run from public, anon, authenticated;
grant execute on function begin_run, end_run to service_role;
