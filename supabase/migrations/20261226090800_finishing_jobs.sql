/**
 * Completes those of these jobs that are pending, each at the time in its place of `p_completed_ats`. Ids that exist
 * only on the phone are ignored.
 */
create function set_jobs_completed(p_job_ids uuid[], p_completed_ats timestamptz[]) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.staff_of());
begin
  perform private.require(cardinality(own) > 0
    and not exists (select from public.jobs where id = any (p_job_ids) and user_id <> all (own)));
  if cardinality(p_completed_ats) <> cardinality(p_job_ids) then
    raise exception 'one_time_per_job_required';
  end if;
  update public.jobs j
    set status = 'completed', completed_at = listed.at
    from unnest(p_job_ids, p_completed_ats) listed (id, at)
    where j.id = listed.id and j.user_id = any (own) and j.status = 'pending' and not j.archived;
end $$;

/** For money that came without an invoice, such as cash at the gate. */
create function mark_job_paid_no_invoice(p_job_id uuid) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.staff_of());
  job public.jobs;
  refusal text;
begin
  select * into job from public.jobs where id = p_job_id for no key update;
  perform private.require(case when found then job.user_id = any (own) else cardinality(own) > 0 end);
  refusal := case
    when job.id is null or job.archived then 'not_found'
    when job.payment_status in ('paid', 'prepaid', 'processing', 'refund_pending', 'refunded', 'disputed')
      then 'already_settled'
    when job.quote_visit_id is not null then 'site_visit'
    when job.invoice_id is not null then 'has_invoice'
    when job.stripe_payment_intent_id is not null then 'has_card_payment'
  end;
  if refusal is not null then
    return json_build_object('marked', false, 'reason', refusal);
  end if;
  update public.jobs set payment_status = 'paid', paid_at = now() where id = job.id;
  return json_build_object('marked', true);
end $$;
