-- The addresses of clients who have work done at several places
create table client_properties (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  label text,
  address_text text not null,
  lat double precision,
  lng double precision,
  archived boolean not null default false,
  created_at timestamptz not null default now(),
  unique (id, user_id),
  constraint client_properties_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable
);
create index on client_properties (client_id);
create index on client_properties (user_id);

select private.protect('client_properties', '{id, user_id, client_id, label, address_text, lat, lng, archived}');
create policy "staff" on client_properties using (user_id = any (array(select private.staff_of())));
