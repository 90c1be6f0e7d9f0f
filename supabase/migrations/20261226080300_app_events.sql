-- Diagnostics that phones send. The id is the phone's, so that an event sent again is skipped.
create table app_events (
  id uuid primary key default gen_random_uuid(),
  body json not null,
  created_at timestamptz not null default now()
);
-- Whoever deletes their account takes theirs along.
create index on app_events ((body ->> 'user_id'));
-- Without a policy only the server reaches it.
alter table app_events enable row level security;
