-- The services that a business offers, with what each usually costs and takes
create table user_services (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  service_name text not null,
  default_frequency text,
  unit text,
  service_breakdown_notes text,
  default_price numeric,
  duration_minutes integer,
  is_one_off boolean not null default false,
  is_unit_billing boolean not null default false,
  is_high_volume boolean not null default false,
  unit_line_items_template json,
  created_at timestamptz not null default now()
);
create index on user_services (user_id);

alter table user_services enable row level security;
create policy "members read" on user_services for select
  using (user_id = any (array(select private.member_of())));
create policy "owner writes" on user_services using (user_id = any (array(select private.owner_of())));

create table user_schedules (
  user_id uuid references profiles on delete cascade deferrable,
  day_of_week integer check (day_of_week between 0 and 6), -- 0 is Sunday
  max_minutes integer,
  is_active boolean,
  start_time text,
  primary key (user_id, day_of_week)
);

alter table user_schedules enable row level security;
create policy "members read" on user_schedules for select
  using (user_id = any (array(select private.member_of())));
create policy "owner writes" on user_schedules using (user_id = any (array(select private.owner_of())));
