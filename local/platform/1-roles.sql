-- Creates what a hosted project holds before its first migration. The superuser runs these files in order, once for
-- each database.

do $$ begin
  -- Roles belong to the whole server, so the second database finds them there.
  if not exists (select from pg_roles where rolname = 'postgres') then
    create role postgres login createdb createrole bypassrls;
    create role anon nologin;
    create role authenticated nologin;
    create role service_role nologin bypassrls;
    grant anon, authenticated, service_role to postgres with admin option;
    alter role postgres set search_path = "$user", public, extensions;
  end if;
  -- The account with which the hosted REST service signs in, before it takes the caller's role.
  if not exists (select from pg_roles where rolname = 'authenticator') then
    create role authenticator noinherit;
  end if;
  execute format('alter database %I owner to postgres', current_database());
end $$;

-- How long a caller's statement may take. A role without a limit of its own has that of `authenticator`.
alter role anon set statement_timeout = '3s';
alter role authenticated set statement_timeout = '8s';
alter role authenticator set statement_timeout = '8s';

-- In the hosted service, `postgres` may change all settings of the REST service. The migrations need only this one.
grant authenticator to postgres with admin option;
grant set on parameter pgrst.db_max_rows to postgres;

-- Some hosted projects have revoked this default of PostgreSQL, so migrations can't rely on it.
alter default privileges for role postgres revoke execute on functions from public;

alter schema public owner to postgres;
grant usage on schema public to anon, authenticated, service_role;

create schema extensions;
grant usage, create on schema extensions to postgres;
grant usage on schema extensions to anon, authenticated, service_role;
create extension pgcrypto schema extensions;
