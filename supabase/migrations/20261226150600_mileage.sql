-- The log of the business's drives, for its tax return

create table vehicles (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  name text not null,
  plate text,
  -- Drives in a crew member's own car are listed, but the business can't deduct them.
  ownership text not null default 'business' check (ownership in ('business', 'crew_own')),
  placed_in_service date,
  is_default boolean not null default false,
  archived boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, user_id)
);
create index on vehicles (user_id);

-- Phones build most trips from the day's jobs; the others are added by hand. All distances are in miles.
create table mileage_trips (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  vehicle_id uuid,
  driver_id uuid,
  driver_name text,
  trip_date date not null,
  leg_index integer,
  -- Identifies the drive, so that two phones don't both add it. Null for a trip added by hand.
  auto_key text,
  source text not null check (source in ('auto', 'manual')),
  purpose text not null,
  classification text not null check (classification in ('business', 'commuting', 'personal')),

  from_kind text not null,
  from_job_id uuid,
  from_label text not null,
  from_lat double precision,
  from_lng double precision,
  to_kind text not null,
  to_job_id uuid,
  to_label text not null,
  to_lat double precision,
  to_lng double precision,
  started_at timestamptz,
  ended_at timestamptz,

  -- Distance
  method text not null check (method in ('recorded', 'lookup', 'manual')),
  miles_recorded numeric(12, 2),
  miles_lookup numeric(12, 2),
  miles_counted numeric(12, 2),
  recorded_flag text check (recorded_flag in ('under', 'over')),
  missed_fence boolean not null default false,
  lookup_source text,
  lookup_fetched_at timestamptz,
  lookup_data_date text,

  -- Confirmed or edited by members
  confirmed_at timestamptz,
  confirmed_by uuid,
  ever_confirmed_at timestamptz,
  stale boolean not null default false,
  kept_at timestamptz,
  edited boolean not null default false,
  -- [{"at": "2026-07-01T…", "by": MEMBER, "was": {"miles_counted": 4.97}}, ...]
  edit_history json,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),

  unique (user_id, auto_key),
  constraint mileage_trips_vehicle_id_fkey
    foreign key (vehicle_id, user_id) references vehicles (id, user_id) deferrable
);
create index on mileage_trips (user_id, trip_date);
create index on mileage_trips (vehicle_id) where vehicle_id is not null;

create table vehicle_odometer_readings (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  vehicle_id uuid not null,
  reading_date date not null,
  reading numeric not null,
  kind text not null,
  photo_path text,
  created_by uuid,
  archived boolean not null default false,
  created_at timestamptz not null default now(),
  constraint vehicle_odometer_readings_vehicle_id_fkey
    foreign key (vehicle_id, user_id) references vehicles (id, user_id) deferrable
);
create index on vehicle_odometer_readings (user_id, reading_date);
create index on vehicle_odometer_readings (vehicle_id);

create table mileage_settings (
  user_id uuid primary key references profiles on delete cascade deferrable,
  -- Whether the owner's drives of a day start at a place of business. If so, the first and the last drive
  -- aren't commuting.
  home_office boolean,
  answered_by uuid,
  answered_at timestamptz,
  -- The log's first day
  started_on date,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

-- What the tax offices let a business deduct for each mile. If a country has a row here, the app ignores the
-- rates that it was built with.
create table mileage_rates (
  country text,
  from_date date,
  cents_per_mile numeric not null,
  source_url text not null,
  primary key (country, from_date)
);
insert into mileage_rates
  select country, from_date::date, cents_per_mile, source_url
  from (values
    ('US', '2025-01-01', 70, 'https://www.irs.gov/publications/p463'),
    ('US', '2026-01-01', 72.5, 'https://www.irs.gov/tax-professionals/standard-mileage-rates'),
    ('US', '2026-07-01', 76, 'https://www.irs.gov/tax-professionals/standard-mileage-rates')
  ) rates (country, from_date, cents_per_mile, source_url)
  union all
  -- Published in cents per kilometre. The link's end says how they were converted.
  select 'AU', from_date::date, round(cents_per_km * 1.609344, 2),
    'https://www.ato.gov.au/businesses-and-organisations/income-deductions-and-concessions/'
      || 'income-and-deductions-for-business/deductions/deductions-for-motor-vehicle-expenses/'
      || 'cents-per-kilometre-method#' || cents_per_km || '-cents-per-km-x-1.609344'
  from (values ('2024-07-01', 88), ('2025-07-01', 88), ('2026-07-01', 91)) rates (from_date, cents_per_km);

select private.protect('vehicles', '{id, user_id, name, plate, ownership, placed_in_service, is_default, archived}');
create policy "staff" on vehicles using (user_id = any (array(select private.staff_of())));

select private.protect('vehicle_odometer_readings',
  '{id, user_id, vehicle_id, reading_date, reading, kind, photo_path, created_by, archived}');
create policy "staff" on vehicle_odometer_readings using (user_id = any (array(select private.staff_of())));

select private.protect('mileage_settings', '{user_id, home_office, answered_by, answered_at, started_on}');
create policy "staff" on mileage_settings using (user_id = any (array(select private.staff_of())));

select private.protect('mileage_rates');
create policy "signed-in users read" on mileage_rates for select using ((select auth.uid()) is not null);

select private.protect('mileage_trips',
  '{
    id, user_id, vehicle_id, driver_id, trip_date, leg_index, auto_key, source, purpose, classification, from_kind,
    from_job_id, from_label, from_lat, from_lng, to_kind, to_job_id, to_label, to_lat, to_lng, started_at, ended_at,
    method, miles_recorded, miles_lookup, miles_counted, recorded_flag, missed_fence, lookup_source,
    lookup_fetched_at, lookup_data_date, confirmed_at, stale, kept_at, edited}');
create policy "staff read" on mileage_trips for select using (user_id = any (array(select private.staff_of())));
create policy "crew read what they drove" on mileage_trips for select using (
  driver_id = (select auth.uid()) and user_id = any (array(select private.member_of()))
);
create policy "staff add" on mileage_trips for insert with check (user_id = any (array(select private.staff_of())));
create policy "staff change" on mileage_trips for update using (user_id = any (array(select private.staff_of())));
-- A trip that somebody has confirmed or edited stays, unless its jobs have changed since a phone built it.
create policy "staff remove what nobody confirmed or edited" on mileage_trips for delete using (
  user_id = any (array(select private.staff_of()))
  and (ever_confirmed_at is null and not edited and edit_history is null
    or source = 'auto' and (stale or kept_at is not null))
);

/** Keeps on record who drove, who confirmed the trip, and what it said before each edit. */
create function private.keep_trip_record() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  replaced jsonb;
begin
  if tg_op = 'INSERT' then
    new.driver_name := (select display_name from public.business_members
      where business_id = new.user_id and user_id = new.driver_id);
  end if;
  if new.confirmed_at is distinct from old.confirmed_at then
    new.confirmed_by := case when new.confirmed_at is not null then auth.uid() end;
    new.ever_confirmed_at := coalesce(new.ever_confirmed_at, new.confirmed_at);
  end if;
  if tg_op = 'UPDATE' and new.edited then
    select jsonb_object_agg(key, value) into replaced
      from jsonb_each(to_jsonb(old))
      where value <> to_jsonb(new) -> key and key in ('trip_date', 'started_at', 'vehicle_id', 'purpose',
        'classification', 'method', 'miles_counted', 'from_label', 'from_lat', 'from_lng', 'to_label', 'to_lat', 'to_lng');
    if replaced is not null then
      new.edit_history := coalesce(new.edit_history::jsonb, '[]')
        || jsonb_build_object('at', now(), 'by', auth.uid(), 'was', replaced);
    end if;
  end if;
  return new;
end $$;

create trigger mileage_trips_stamps before insert or update on mileage_trips
  for each row execute function private.keep_trip_record();
create trigger mileage_trips_version before update on mileage_trips
  for each row execute function private.set_version();
create trigger vehicles_version before update on vehicles
  for each row execute function private.set_version();
create trigger mileage_settings_version before update on mileage_settings
  for each row execute function private.set_version();
