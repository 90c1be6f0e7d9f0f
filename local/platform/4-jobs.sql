-- Stands in for the hosted extensions that migrations call: scheduled jobs, web requests and secrets.
-- `local/scheduler.ts` runs the jobs and sends the requests.

create schema cron;
grant usage on schema cron to postgres;

create table cron.job (
  jobid bigint primary key generated always as identity,
  jobname text unique,
  schedule text not null,
  command text not null,
  active boolean not null default true
);
-- As at the hosted service, only the functions below change jobs.
grant select on cron.job to postgres;

-- The hosted service notes each run of a job here. This machine only prints the runs that fail.
create table cron.job_run_details (
  runid bigint primary key generated always as identity,
  jobid bigint,
  status text,
  return_message text,
  start_time timestamptz,
  end_time timestamptz
);
grant select, insert, delete on cron.job_run_details to postgres;

/** Minute, hour, day of the month, month and weekday, in UTC. A known name gets the new schedule. */
create function cron.schedule(job_name text, schedule text, command text) returns bigint
  language plpgsql security definer as $$
declare
  id bigint;
  part text := '(\d+|(\*|\d+-\d+)(/[1-9]\d*)?)';
begin
  if schedule !~ format('^%1$s(,%1$s)*( %1$s(,%1$s)*){4}$', part) then
    raise exception 'invalid schedule: %', schedule;
  end if;
  insert into cron.job as known (jobname, schedule, command) values (job_name, schedule, command)
    on conflict (jobname) do update set schedule = excluded.schedule, command = excluded.command
    returning jobid into id;
  return id;
end $$;

create function cron.unschedule(job_name text) returns boolean language plpgsql security definer as $$
begin
  delete from cron.job where jobname = job_name;
  if not found then
    raise exception 'could not find valid entry for job ''%''', job_name;
  end if;
  return true;
end $$;

create schema net;
grant usage on schema net to postgres;

-- A request leaves once the transaction that made it is committed.
create table net.http_request_queue (
  id bigint primary key generated always as identity,
  method text not null,
  url text not null,
  params jsonb not null,
  headers jsonb not null,
  body jsonb,
  timeout_milliseconds integer not null
);
grant select, insert, delete on net.http_request_queue to postgres;

create function net.http_get(
  url text, params jsonb default '{}', headers jsonb default '{}', timeout_milliseconds integer default 5000
) returns bigint language sql as $$
  insert into net.http_request_queue (method, url, params, headers, timeout_milliseconds)
    values ('GET', url, params, headers, timeout_milliseconds) returning id
$$;

create function net.http_post(
  url text, body jsonb default '{}', params jsonb default '{}',
  headers jsonb default '{"Content-Type": "application/json"}', timeout_milliseconds integer default 5000
) returns bigint language sql as $$
  insert into net.http_request_queue (method, url, params, headers, body, timeout_milliseconds)
    values ('POST', url, params, headers, body, timeout_milliseconds) returning id
$$;

create schema vault;
grant usage on schema vault to postgres;

-- The hosted service encrypts secrets. Here they are stored as plain text, as they only give access to this
-- machine's backend. Its keys aren't encrypted either.
create table vault.secrets (
  id uuid primary key default gen_random_uuid(),
  name text unique,
  description text not null default '',
  secret text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
grant select, insert, delete on vault.secrets to postgres;

create function vault.create_secret(new_secret text, new_name text default null, new_description text default '')
returns uuid language sql as $$
  insert into vault.secrets (secret, name, description) values (new_secret, new_name, new_description) returning id
$$;

create view vault.decrypted_secrets as
  select id, name, description, secret as decrypted_secret, created_at, updated_at from vault.secrets;
grant select on vault.decrypted_secrets to postgres;
