-- Diagnostics that phones send. The phone chooses the id, so that an event that is sent twice is stored once.
create table app_events (
  id uuid primary key default gen_random_uuid(),
  body json not null,
  created_at timestamptz not null default now()
);
-- For deleting a person's events with their account
create index on app_events ((body ->> 'user_id'));
create index on app_events (created_at);

-- Logs, crashes and feedback from phones
create table debug_reports (
  id uuid primary key default gen_random_uuid(),
  body json not null,
  created_at timestamptz not null default now()
);
create index on debug_reports ((body ->> 'user_id'));

-- Without a policy, only the server reaches these tables.
select private.protect('app_events');
select private.protect('debug_reports');

-- Without this, the disk would fill up. Each phone sends hundreds of events a day, and the hosted service
-- logs several runs of scheduled jobs a minute.
select cron.schedule('forget-diagnostics', '49 16 * * *', $$
  delete from public.app_events where created_at < now() - interval '30 days';
  delete from public.debug_reports where created_at < now() - interval '90 days';
  delete from cron.job_run_details where end_time < now() - interval '7 days'
$$);

-- The sign-in service logs each sign-in here, with the member's address. The dashboard keeps these logs too.
select cron.schedule('forget-sign-ins', '59 17 * * *', $$
  delete from auth.audit_log_entries where created_at < now() - interval '1 day' $$);
