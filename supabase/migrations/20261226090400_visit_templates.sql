-- A series can have extras that are due only at some visits, such as a hedge trim at every third mowing.
-- `recurring_items` is the template that says when. The app reads it by the same rules.

/** The stored text as a number, or 0 if it isn't one. */
create function private.number_of(stored text) returns numeric
  language sql immutable set search_path = '' as $$
  select case when stored ~ '^[ \t\n]*[-+]?([0-9]+\.?[0-9]*|\.[0-9]+)([eE][-+]?[0-9][0-9]?)?[ \t\n]*$' then stored::numeric else 0 end
$$;

/** The line with its name as the app shows it: trimmed, or `unnamed` if it is empty. */
create function private.named_line(line jsonb, unnamed text) returns jsonb
  language sql immutable set search_path = '' as $$
  select line || jsonb_build_object('description', coalesce(nullif(trim(line ->> 'description'), ''), unnamed))
$$;

/** The visit's lines in the form of a template. The first line is the service, which needs no name. */
create function private.lines_of(visit public.jobs) returns jsonb
  language plpgsql immutable set search_path = '' as $$
declare
  counted jsonb := jsonb_path_query_array(visit.unit_line_items::jsonb, '$[*] ? (@.type() == "object")');
  extras jsonb := coalesce((
    select jsonb_agg(private.named_line(extra, 'Extra'))
    from jsonb_path_query(visit.extra_items::jsonb, '$[*] ? (@.type() == "object")') extra), '[]');
begin
  if counted -> 0 is not null then
    return (
      select jsonb_agg(private.named_line(line, 'Service') - '{id, total, unit_duration}'::text[]
        - case when place = 1 and trim(line ->> 'description') = visit.service_type then 'description' else '' end
        - case when private.number_of(line ->> 'quantity') in (0, 1) then '{quantity, unit_price}'::text[] else '{}' end
        || jsonb_build_object('price', coalesce(line -> 'total',
          to_jsonb(private.number_of(line ->> 'quantity') * private.number_of(line ->> 'unit_price')))) order by place)
      from jsonb_array_elements(counted) with ordinality element (line, place));
  end if;
  return jsonb_build_array(json_build_object('price', trim_scale(visit.price)
    - (select coalesce(sum(private.number_of(extra ->> 'price')), 0) from jsonb_array_elements(extras) extra))) || extras;
end $$;

/** The visit with its price and lines taken from a template's `lines`, in the form that the app writes. */
create function private.with_lines(visit public.jobs, lines jsonb) returns public.jobs
  language plpgsql immutable set search_path = '' as $$
begin
  select sum(price),
      case when is_counted then json_agg(
        jsonb_build_object(
            'description', visit.service_type, 'support_code', '', 'quantity', 1, 'unit', 'EA', 'unit_price', price)
          || line - '{price, duration_minutes, every_n_visits, start_at_visit}'::text[]
          || jsonb_build_object('total', price) order by place) end,
      case when not is_counted then json_agg(
        json_build_object('description', line -> 'description', 'price', price) order by place)
        filter (where place > 1) end
    into visit.price, visit.unit_line_items, visit.extra_items
    from (
      select line, place, trim_scale(round(private.number_of(line ->> 'price'), 2)) as price,
        bool_or(private.number_of(line ->> 'quantity') not in (0, 1)) over () as is_counted
      from jsonb_array_elements(lines) with ordinality element (line, place)) priced
    group by is_counted;
  return visit;
end $$;

/** The lines of a series' template, its service first; null if the template isn't valid. */
create function private.lines_of_template(template json) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  if json_typeof(template -> 'base') is distinct from 'object'
    or json_typeof(template -> 'items') is distinct from 'array' then
    return null;
  end if;
  if exists (select from json_array_elements(template -> 'items') item
      where json_typeof(item -> 'description') is distinct from 'string' or item ->> 'description' !~ '\S') then
    return null;
  end if;
  return jsonb_build_array(template -> 'base') || (template -> 'items')::jsonb;
end $$;

create function private.lines_of_series(visit public.jobs) returns jsonb
  language plpgsql immutable set search_path = '' as $$
begin
  return coalesce(private.lines_of_template(visit.recurring_items),
    jsonb_set(private.lines_of(visit), '{0, duration_minutes}', to_jsonb(coalesce(visit.duration_minutes, 0))));
end $$;

/** The visit with the `lines` of its series that are due at visit `number`. */
create function private.with_lines_due(visit public.jobs, lines jsonb, number integer) returns public.jobs
  language plpgsql immutable set search_path = '' as $$
begin
  select jsonb_agg(line order by place), sum(greatest(0, round(private.number_of(line ->> 'duration_minutes'))))
    into lines, visit.duration_minutes
    from jsonb_array_elements(lines) with ordinality element (line, place),
      greatest(1, round(private.number_of(line ->> 'start_at_visit'))) start,
      greatest(1, round(private.number_of(line ->> 'every_n_visits'))) step
    where place = 1 or number >= start and (number - start) % step = 0;
  return private.with_lines(visit, lines);
end $$;

/** A copy of `pattern`, with the extras that are due at visit `number`. */
create function private.visit_like(pattern public.jobs, number integer) returns public.jobs
  language plpgsql immutable set search_path = '' as $$
declare
  lines jsonb := private.lines_of_template(pattern.recurring_items);
begin
  if lines is not null then
    return private.with_lines_due(pattern, lines, coalesce(number, 1));
  end if;
  pattern.recurring_items := null;
  return pattern;
end $$;

/** Applies to `line` what changed from `before` to `after`. Some fields only change together. */
create function private.follow_line(line jsonb, before jsonb, after jsonb) returns jsonb
  language sql immutable set search_path = '' as $$
  select jsonb_object_agg(field, value)
  from jsonb_object_keys(line || after) field,
    lateral (select case when exists (
        select from unnest(case
            when field in ('price', 'quantity', 'unit_price') then '{price, quantity, unit_price}'
            when field = 'start_at_visit' then '{every_n_visits, start_at_visit}'
            else array[field] end) part,
          jsonb_extract_path('{"duration_minutes": 0, "every_n_visits": 1, "unit": "EA", "support_code": ""}', part) usual
        where coalesce(before -> part, usual) is distinct from coalesce(after -> part, usual))
      then after -> field else line -> field end) follows (value)
  where value is not null
$$;

create function private.has_line(lines jsonb, line jsonb) returns boolean
  language sql immutable set search_path = '' as $$
  select exists (select from jsonb_array_elements(lines) other
    where private.service_key(other ->> 'description') = private.service_key(line ->> 'description'))
$$;

/**
 * Applies to `lines` what changed from `before` to `after`. Nothing else changes, and lines that the visit
 * has dropped stay dropped. Lines are matched by name. A new name in the place of a removed line counts as a
 * renamed line.
 */
create function private.follow_lines(lines jsonb, before jsonb, after jsonb) returns jsonb
  language sql immutable set search_path = '' as $$
  with named as (
    select version, place, line, name, row_number() over (partition by version, name order by place) as nth
    from (values ('own', lines), ('was', before), ('now', after)) versions (version, list),
      jsonb_array_elements(list) with ordinality element (line, place),
      lateral (select before -> place::integer - 1 as former) same_place,
      lateral (select case
        when place = 1 then ''
        when version = 'now' and former is not null
            and not private.has_line(before, line) and not private.has_line(after, former)
          then private.service_key(former ->> 'description')
        else private.service_key(line ->> 'description') end as name) known)
  select jsonb_agg(
    case when was.line is null then coalesce(now.line, own.line)
      else private.follow_line(own.line, was.line, now.line) end
    order by now.place, own.place)
  from (select * from named where version = 'own') own
    full join (select * from named where version = 'was') was using (name, nth)
    full join (select * from named where version = 'now') now using (name, nth)
  where was.line is null or own.line is not null and now.line is not null
$$;

/**
 * Merges a phone's change of a visit's price and lines with the price and lines that are stored now. A change
 * of the series may have altered these since the phone loaded them (`p_seen`). The phone can't notice that,
 * as such a change leaves the visit's version as it was.
 *
 * Returns null if the visit still has the lines that the phone loaded, or if its version isn't `p_version`
 * any more.
 */
create function lines_with_change(p_job_id uuid, p_version timestamptz, p_seen json, p_change json) returns json
  language sql stable set search_path = '' as $$
  select json_build_object('price', result.price, 'extra_items', result.extra_items,
    'unit_line_items', result.unit_line_items)
  from public.jobs visit,
    lateral (select private.lines_of(visit) as stored, private.lines_of(json_populate_record(visit, p_seen)) as seen,
      json_populate_record(visit, p_change) as changed) versions,
    private.with_lines(changed, private.follow_lines(stored, seen, private.lines_of(changed))) result
  where visit.id = p_job_id and visit.updated_at = p_version and stored <> seen
$$;
