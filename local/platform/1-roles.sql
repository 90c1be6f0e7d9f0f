-- What a project of the hosted service holds before its first migration runs: these files are
-- run in order, once for each database, by the superuser.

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
  execute format('alter database %I owner to postgres', current_database());
end $$;

alter schema public owner to postgres;
grant usage on schema public to anon, authenticated, service_role;

create schema extensions;
grant usage, create on schema extensions to postgres;
grant usage on schema extensions to anon, authenticated, service_role;
create extension pgcrypto schema extensions;
