-- A member's shift of a day
create table time_entries (
  id uuid primary key default gen_random_uuid(),
  business_id uuid not null references profiles on delete cascade deferrable,
  user_id uuid not null,
  scheduled_date date not null,
  -- Phones can't read extreme times, such as "infinity".
  clock_in timestamptz check (clock_in between '2000-01-01' and '3000-01-01'),
  clock_out timestamptz check (clock_out between '2000-01-01' and '3000-01-01'),
  source text check (source in ('auto', 'crew', 'manual')),
  auto_clock_out boolean not null default false,
  unique (user_id, scheduled_date)
);
create index on time_entries (business_id, scheduled_date);

/** Former members count too, as their hours stay. */
create function private.is_or_was_member(person uuid, business uuid) returns boolean
  language sql stable security definer set search_path = '' as $$
  select exists (select from public.business_members where user_id = person and business_id = business)
$$;

select private.protect('time_entries',
  '{id, business_id, user_id, scheduled_date, clock_in, clock_out, source, auto_clock_out}');
-- A person can have only one entry a day. If another business could add one for them, they couldn't clock in.
create policy "staff, for their members" on time_entries
  using (business_id = any (array(select private.staff_of())))
  with check (
    business_id = any (array(select private.staff_of())) and private.is_or_was_member(user_id, business_id)
  );
create policy "own are read" on time_entries for select using (
  user_id = (select auth.uid()) and business_id = any (array(select private.member_of()))
);
create policy "own are added" on time_entries for insert with check (
  user_id = (select auth.uid()) and business_id = any (array(select private.member_of()))
);

/**
 * The period for which crew may write their hours. A phone without a signal can keep hours for days. Older
 * hours have been paid.
 */
create function private.hours_open() returns tstzrange
  language sql stable set search_path = '' as $$
  select tstzrange(now() - interval '14 days', now(), '[]')
$$;

/**
 * Refuses crew's shifts outside of `hours_open` or with impossible times, also those that functions write.
 * This error doesn't keep a phone from sending its later shifts and changes.
 */
create function private.guard_shift() returns trigger
  language plpgsql set search_path = '' as $$
declare
  allowed tstzrange := private.hours_open();
begin
  if auth.uid() is null or new.business_id = any (array(select private.staff_of())) then
    return new;
  end if;
  -- "manual" marks the times that staff have set.
  if current_user = 'authenticated' then
    new.source := 'crew';
  end if;
  -- The phone's date is ahead. The shift would take tomorrow's place, and the member couldn't clock in then.
  if new.clock_in > upper(allowed) + interval '5 minutes' and new.scheduled_date > private.today_of(new.business_id) then
    raise exception 'hours_phone_date_ahead' using errcode = 'invalid_parameter_value';
  end if;
  -- The phone's clock may be fast.
  if new.clock_in > upper(allowed) then
    new.clock_in := upper(allowed);
  end if;
  if new.clock_out > upper(allowed) then
    new.clock_out := upper(allowed);
  end if;
  -- Nobody sees the seconds. With them, a shift that reads 7:00 to 15:00 could be paid a minute short.
  new.clock_in := date_trunc('minute', new.clock_in);
  new.clock_out := date_trunc('minute', new.clock_out);
  if (allowed @> new.clock_in and new.scheduled_date between new.clock_in::date - 1 and new.clock_in::date + 1
      and coalesce(new.clock_out, new.clock_in) between new.clock_in and new.clock_in + interval '1 day') is not true then
    raise exception 'hours_invalid_range' using errcode = 'invalid_parameter_value';
  end if;
  return new;
end $$;
create trigger time_entries_guard before insert or update on time_entries
  for each row execute function private.guard_shift();

/**
 * Ends the caller's shift of the day, even if it was ended automatically. Called again, it returns the shift
 * as it was ended first. With `p_is_guess`, the end counts as automatic.
 */
create function crew_clock_out(p_day date, p_at timestamptz, p_is_guess boolean default false)
  returns setof time_entries
  language plpgsql security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.member_of());
begin
  perform private.require(cardinality(own) > 0);
  begin
    update public.time_entries
      -- This phone's clock may be behind the one that set the start.
      set clock_out = greatest(p_at, clock_in), auto_clock_out = p_is_guess
      where user_id = auth.uid() and business_id = any (own) and scheduled_date = p_day
        and (clock_out is null or auto_clock_out);
  exception when invalid_parameter_value then
    -- Older versions of the app may end a forgotten shift days later. `guard_shift` refuses this, as the
    -- shift would be too long. The shift stays open, and its member can ask for a correction.
  end;
  return query
    select * from public.time_entries
    where user_id = auth.uid() and business_id = any (own) and scheduled_date = p_day;
end $$;

/**
 * Moves the start of the caller's shift back to `p_at`, an earlier clock-in that a phone could send only now.
 * Times that staff have set stay.
 */
create function move_clock_in_back(p_day date, p_at timestamptz) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  business uuid := public.get_business_id();
begin
  perform private.require(business is not null);
  update public.time_entries
    set clock_in = p_at
    where business_id = business and user_id = auth.uid() and scheduled_date = p_day
      and source in ('auto', 'crew') and clock_in > p_at;
end $$;
