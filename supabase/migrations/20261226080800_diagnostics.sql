-- Diagnostics that phones send. The id is the phone's, so that an event sent again is skipped.
create table app_events (
  id uuid primary key default gen_random_uuid(),
  body json not null,
  created_at timestamptz not null default now()
);
-- Whoever deletes their account takes theirs along.
create index on app_events ((body ->> 'user_id'));

-- Reports that people send from their phones when something went wrong
create table debug_reports (
  id uuid primary key default gen_random_uuid(),
  body json not null,
  created_at timestamptz not null default now()
);
create index on debug_reports ((body ->> 'user_id'));

-- Without a policy only the server reaches them.
alter table app_events enable row level security;
alter table debug_reports enable row level security;
