/**
 * `updated_at` is the row's version, which offline changes compare. It keeps a value that the writer
 * sets, and moves with any change, unless only columns named as arguments changed. Its trigger is
 * called TABLE_version, so that it runs after the others, which go by name.
 * Functions that must not move it set `app.keep_version` to "on" for their transaction.
 */
create or replace function private.set_version() returns trigger
  language plpgsql set search_path = '' as $$
declare
  weightless text[] := coalesce(tg_argv, '{}');
begin
  if new.updated_at is distinct from old.updated_at
    or current_setting('app.keep_version', true) = 'on'
    or to_jsonb(new) - weightless = to_jsonb(old) - weightless then
    return new;
  end if;
  -- Not now(): a change that waited for another one's lock would get the older stamp. And the last one may be
  -- from a phone whose clock is fast: the later version has to be the newer.
  new.updated_at := greatest(clock_timestamp(), old.updated_at + interval '1 microsecond');
  return new;
end $$;
