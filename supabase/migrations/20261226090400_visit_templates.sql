-- The visits of a series may differ by a rhythm of their own, such as a hedge trim at every third mowing.
-- `recurring_items` holds that template. The app reads it by the same rules.

/** A number that an app stored, in whatever form: 0 if there is none. */
create function private.number_of(stored text) returns numeric
  language sql immutable set search_path = '' as $$
  select case when stored ~ '^\s*[-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d\d?)?\s*$' then stored::numeric else 0 end
$$;

/** What the visit with this number costs, takes and includes; no row without a valid template. */
create function private.visit_of_template(template json, visit_number integer)
  returns table (price numeric, duration_minutes integer, extra_items json)
  language plpgsql immutable set search_path = '' as $$
declare
  item json;
  start integer;
  extras json[];
begin
  if json_typeof(template -> 'base') is distinct from 'object'
    or json_typeof(template -> 'items') is distinct from 'array' then
    return;
  end if;
  price := round(private.number_of(template -> 'base' ->> 'price'), 2);
  duration_minutes := greatest(0, round(private.number_of(template -> 'base' ->> 'duration_minutes')));
  for item in select json_array_elements(template -> 'items') loop
    if json_typeof(item -> 'description') is distinct from 'string' or item ->> 'description' !~ '\S' then
      return;
    end if;
    start := greatest(1, round(private.number_of(item ->> 'start_at_visit')));
    if visit_number >= start
      and (visit_number - start) % greatest(1, round(private.number_of(item ->> 'every_n_visits'))) = 0 then
      price := price + round(private.number_of(item ->> 'price'), 2);
      duration_minutes := duration_minutes + greatest(0, round(private.number_of(item ->> 'duration_minutes')));
      extras := array_append(extras, json_build_object(
        'description', item ->> 'description',
        'price', trim_scale(round(private.number_of(item ->> 'price'), 2))));
    end if;
  end loop;
  extra_items := array_to_json(extras);
  return next;
end $$;
