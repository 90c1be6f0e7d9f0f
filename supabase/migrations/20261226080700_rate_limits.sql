-- What was done how often lately, where that is limited
create table rate_hits (
  id uuid primary key default gen_random_uuid(),
  kind text not null,
  subject text not null,
  -- One request may count for many, such as a batch of mails.
  times integer not null default 1,
  created_at timestamptz not null default now()
);
create index on rate_hits (kind, subject, created_at);
-- Without a policy only the server reaches it.
alter table rate_hits enable row level security;

-- Who comes again deletes their own old ones. The longest limit counts 30 days.
select cron.schedule('forget-rate-hits', '10 15 * * *', $$
  delete from public.rate_hits where created_at < now() - interval '31 days' $$);
