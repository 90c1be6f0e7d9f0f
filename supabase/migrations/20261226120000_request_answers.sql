-- What a request was answered, for when it comes again because its answer got lost. For the server alone.
create table request_answers (
  user_id uuid references profiles on delete cascade deferrable,
  request_id uuid not null,
  kind text not null,
  request json not null,
  answer json,
  created_at timestamptz not null default now(),
  primary key (user_id, kind, request_id)
);

alter table request_answers enable row level security;
