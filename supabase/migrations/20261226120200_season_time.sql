/** Moves a visit of a season, and those after it by the same rhythm and to its new time: all of them, or none. */
create or replace function move_billing_season_visit(p_job_id uuid, p_from_date date, p_new_date date, p_updates json,
    p_expected_updated_at timestamptz)
  returns json
  language plpgsql security definer set search_path = '' as $$
declare
  visit public.jobs := private.visit_to_change(p_job_id);
  step integer := private.frequency_days(visit.frequency);
  reopening text[] := '{status, skip_reason, started_at, completed_at}';
  reopens boolean := p_updates ->> 'status' = 'pending' and (
    select count(*) = 3 from json_each(p_updates) where key = any (reopening) and json_typeof(value) = 'null');
  last_day date;
  moved public.jobs;
begin
  if (
    not visit.archived and visit.seasonal_plan_id is not null and visit.scheduled_date = p_from_date
    and (visit.status = 'pending' or visit.status = 'skipped' and reopens)
    and visit.payment_status in ('unpaid', 'no_invoice', 'failed') and visit.invoice_id is null
    and visit.updated_at = coalesce(p_expected_updated_at, visit.updated_at)
  ) is not true then
    return json_build_object('refused', true, 'reason', 'seasonal_move_stale');
  end if;

  select max(p_new_date + step * ordinality::integer) into last_day
    from private.visits_after(visit.id) with ordinality later join public.jobs j using (id)
    where private.is_untouched(j);
  if last_day > visit.end_on_date then
    return json_build_object('refused', true, 'reason', 'seasonal_chain_incomplete');
  end if;

  perform private.update_visit(visit, p_updates, case when reopens then reopening else '{}' end);
  update public.jobs set scheduled_date = p_new_date, recurrence_anchor_date = p_new_date where id = visit.id
    returning * into moved;
  update public.jobs j
    -- The client was told another day, if anything.
    set scheduled_date = day, recurrence_anchor_date = day, confirmation_sent_at = null, email_status = null,
      resend_message_id = null,
      fixed_start_time = case when moved.fixed_start_time is distinct from visit.fixed_start_time
        then moved.fixed_start_time else j.fixed_start_time end
    from (
      select id, p_new_date + step * ordinality::integer as day
      from private.visits_after(visit.id) with ordinality
    ) later
    where j.id = later.id and private.is_untouched(j);
  return json_build_object('refused', false);
end $$;
