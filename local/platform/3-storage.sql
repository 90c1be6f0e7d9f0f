create schema storage;
grant usage on schema storage to postgres, anon, authenticated, service_role;

create table storage.buckets (
  id text primary key,
  name text not null unique,
  owner uuid,
  owner_id text,
  created_at timestamptz default now(),
  updated_at timestamptz default now(),
  public boolean default false,
  avif_autodetection boolean default false,
  file_size_limit bigint,
  allowed_mime_types text[]
);

create table storage.objects (
  id uuid primary key default gen_random_uuid(),
  bucket_id text references storage.buckets,
  name text,
  owner uuid,
  owner_id text,
  created_at timestamptz default now(),
  updated_at timestamptz default now(),
  last_accessed_at timestamptz default now(),
  metadata jsonb,
  user_metadata jsonb,
  path_tokens text[] generated always as (string_to_array(name, '/')) stored,
  version text,
  unique (bucket_id, name)
);

alter table storage.buckets enable row level security;
alter table storage.objects enable row level security;
grant all on storage.buckets, storage.objects to anon, authenticated, service_role;
-- Migrations write policies for these tables. Only an owner may do this.
alter table storage.buckets owner to postgres;
alter table storage.objects owner to postgres;

create function storage.foldername(name text) returns text[] immutable language sql
  as $$ select (string_to_array(name, '/'))[:cardinality(string_to_array(name, '/')) - 1] $$;
create function storage.filename(name text) returns text immutable language sql
  as $$ select split_part(name, '/', -1) $$;
create function storage.extension(name text) returns text immutable language sql
  as $$ select split_part(storage.filename(name), '.', -1) $$;

-- Deleting a row by hand would leave its file behind. So this is refused, as in the hosted service.
create function storage.protect_delete() returns trigger language plpgsql as $$
begin
  if coalesce(current_setting('storage.allow_delete_query', true), '') <> 'true' then
    raise exception 'Direct deletion from storage tables is not allowed. Use the Storage API instead.'
      using errcode = '42501';
  end if;
  return null;
end $$;
create trigger protect_buckets_delete before delete on storage.buckets
  for each statement execute function storage.protect_delete();
create trigger protect_objects_delete before delete on storage.objects
  for each statement execute function storage.protect_delete();

-- `postgres` owns tables of the services only to add policies and triggers. As in the hosted service, it may not alter
-- these tables.
create function storage.keep_tables() returns event_trigger language plpgsql as $$
declare
  changed text := (select object_identity from pg_event_trigger_ddl_commands() where schema_name in ('auth', 'storage') limit 1);
begin
  if changed is not null and current_user = 'postgres' then
    raise exception 'must be owner of table %', changed using errcode = '42501';
  end if;
end $$;
create event trigger keep_service_tables on ddl_command_end when tag in ('ALTER TABLE')
  execute function storage.keep_tables();
