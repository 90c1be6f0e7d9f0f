-- On which days a business works, from when and for how long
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
