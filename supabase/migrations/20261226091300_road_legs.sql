-- The road between two places, so that the map service isn't asked each time. Each business has its own rows,
-- or businesses could find out where others work.
create table road_legs (
  business_id uuid references profiles on delete cascade deferrable,
  from_point text, -- "-27.46980,153.02510"
  to_point text,
  provider text,
  map_data_date text,
  metres integer not null,
  seconds integer,
  line json, -- [{"lat": -27.4698, "lng": 153.0251}, ...]
  fetched_at timestamptz not null,
  primary key (business_id, from_point, to_point, provider)
);

-- Without a policy, only the server reaches this table.
select private.protect('road_legs');

-- After 90 days, the map service is asked again: see `knownSince`.
select cron.schedule('forget-roads', '59 15 * * *', $$
  delete from public.road_legs where fetched_at < now() - interval '91 days' $$);
