-- Most texts of members have no longest length, and a free account could store gigabytes of notes. So what somebody
-- writes into large rows is counted by its size. Nearly all rows have less than a kilobyte.

/** A member writes at most 20 MB a day into rows of more than 100 kB. */
create function private.limit_large_rows() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if public.count_hit('row_kilobytes', auth.uid()::text, p_most => 20000, p_minutes => 24 * 60,
      p_times => pg_column_size(new.*) / 1024) is null then
    -- By this code a phone keeps the change until there is room for it again.
    raise exception 'daily_size_limit' using errcode = 'configuration_limit_exceeded';
  end if;
  return new;
end $$;

-- Wherever a policy lets members write
do $$
declare
  target regclass;
begin
  for target in
    select distinct polrelid from pg_policy join pg_class on pg_class.oid = polrelid
    where polcmd in ('a', 'w', '*') and relnamespace = 'public'::regnamespace
  loop
    execute format('create trigger %I before insert or update on %s for each row
      when (pg_column_size(new.*) > 100000 and auth.uid() is not null) execute function private.limit_large_rows()',
      target::text || '_large', target);
  end loop;
end $$;
