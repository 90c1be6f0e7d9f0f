-- The database takes "-infinity" for a day and "NaN" for a price. What reckons with them fails, and a scheduled job that
-- reads all businesses would fail for each of them.

/** Refuses such values in all columns of the table. Call it again when it gets new ones. */
create function private.bound_values(target regclass) returns void
  language plpgsql set search_path = '' as $$
declare
  rule text := (
    select string_agg(format(
        case when atttypid in ('date'::regtype, 'timestamptz'::regtype) then '%I between ''0001-01-01'' and ''9999-12-31'''
          else '%I between -1e15 and 1e15' end, attname), ' and ' order by attnum)
    from pg_attribute
    where attrelid = target and attnum > 0 and not attisdropped
      and atttypid = any ('{date, timestamptz, numeric, float8}'::regtype[]));
begin
  execute format('alter table %s drop constraint if exists value_ranges', target);
  if rule is not null then
    execute format('alter table %s add constraint value_ranges check (%s)', target, rule);
  end if;
end $$;

select private.bound_values(oid::regclass) from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r';
