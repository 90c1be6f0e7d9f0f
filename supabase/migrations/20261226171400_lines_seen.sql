/**
 * What a phone's change makes of the visit's lines, if its series has changed them since the phone saw them: the visit keeps
 * its version then. Null if they are as the phone saw them, or somebody has changed the visit itself.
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
