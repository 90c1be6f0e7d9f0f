-- The region resolver is a service of its own; on this machine it keeps its record in one region's database.
create schema resolver;
grant usage on schema resolver to postgres;
create table resolver.sign_ups (
  email text primary key,
  region text not null
);
grant all on resolver.sign_ups to postgres;
