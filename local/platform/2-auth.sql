create schema auth;
grant usage on schema auth to postgres, anon, authenticated, service_role;

create table auth.users (
  id uuid primary key default gen_random_uuid(),
  aud text not null default 'authenticated',
  role text not null default 'authenticated',
  email text unique check (email = lower(email)),
  encrypted_password text,
  email_change text, -- waits for its confirmation
  is_sso_user boolean not null default false, -- the hosted index on addresses leaves them out
  email_confirmed_at timestamptz,
  last_sign_in_at timestamptz,
  raw_app_meta_data jsonb not null default '{}',
  raw_user_meta_data jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
-- Migrations may add triggers and foreign keys here. They may also drop triggers, which only an owner can.
alter table auth.users owner to postgres;

create function auth.jwt() returns jsonb stable language sql
  as $$ select coalesce(nullif(current_setting('request.jwt.claims', true), ''), '{}')::jsonb $$;
create function auth.uid() returns uuid stable language sql
  as $$ select (auth.jwt() ->> 'sub')::uuid $$;
create function auth.role() returns text stable language sql
  as $$ select auth.jwt() ->> 'role' $$;

-- Further tables of the sign-in service. They hold our own tokens and codes only as hashes.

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

-- A refresh token consists of the session's id, the number of its refresh and a signature. No table holds it.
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
  code_challenge text, -- if set, the link leads to a code instead of a session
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
  provider_refresh_token text, -- for the app, which gets it once
  created_at timestamptz not null default now()
);
create index on auth.flow_codes (user_id);

-- The hosted service adds a row for each sign-in and each renewed session. This machine leaves the table empty.
create table auth.audit_log_entries (
  id uuid primary key default gen_random_uuid(),
  payload json,
  created_at timestamptz
);

grant all on auth.identities, auth.sessions, auth.one_time_tokens, auth.flow_codes, auth.audit_log_entries to postgres;
