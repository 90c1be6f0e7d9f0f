create schema storage;
grant usage on schema storage to postgres, anon, authenticated, service_role;
