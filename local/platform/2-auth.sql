create schema auth;
grant usage on schema auth to postgres, anon, authenticated, service_role;

create table auth.users (
  id uuid primary key default gen_random_uuid(),
  aud text not null default 'authenticated',
  role text not null default 'authenticated',
  email text unique check (email = lower(email)),
  encrypted_password text,
  email_confirmed_at timestamptz,
  last_sign_in_at timestamptz,
  raw_app_meta_data jsonb not null default '{}',
  raw_user_meta_data jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
-- Migrations put triggers and links on it, and take triggers off again, which only an owner may.
alter table auth.users owner to postgres;

create function auth.jwt() returns jsonb stable language sql
  as $$ select coalesce(nullif(current_setting('request.jwt.claims', true), ''), '{}')::jsonb $$;
create function auth.uid() returns uuid stable language sql
  as $$ select (auth.jwt() ->> 'sub')::uuid $$;
create function auth.role() returns text stable language sql
  as $$ select auth.jwt() ->> 'role' $$;
