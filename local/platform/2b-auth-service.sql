-- What the sign-in service keeps beside `auth.users`. Tokens and codes are stored as hashes alone.

alter table auth.users add column if not exists email_change text; -- waits for its confirmation

create table auth.identities (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  provider text not null,
  provider_id text not null,
  identity_data jsonb not null default '{}',
  last_sign_in_at timestamptz not null default now(),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (provider, provider_id)
);
create index on auth.identities (user_id);

-- A refresh token is the session's id and the number of its refresh, signed: no table holds it.
create table auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  method text not null, -- how the user signed in
  refreshes integer not null default 0,
  recent_refreshes timestamptz[] not null default '{}', -- within the reuse interval
  created_at timestamptz not null default now()
);
create index on auth.sessions (user_id);

create table auth.one_time_tokens (
  user_id uuid not null references auth.users on delete cascade,
  type text not null,
  sent_to text not null,
  link_hash text not null unique,
  code_hash text not null,
  code_challenge text, -- of the app that asked; its link then leads to a code instead of a session
  code_challenge_method text,
  created_at timestamptz not null default now(),
  primary key (user_id, type, sent_to)
);

create table auth.flow_codes (
  code_hash text primary key,
  user_id uuid not null references auth.users on delete cascade,
  method text not null,
  code_challenge text not null,
  code_challenge_method text not null,
  created_at timestamptz not null default now()
);
create index on auth.flow_codes (user_id);

grant all on auth.identities, auth.sessions, auth.one_time_tokens, auth.flow_codes to postgres;
