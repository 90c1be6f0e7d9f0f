-- How a season ends before its last visit: the business ends it, or its client withdraws from the contract.

create function private.is_removable(visit public.jobs) returns boolean
  language sql immutable set search_path = '' as $$
  select visit.status = 'pending' and visit.payment_status = any (private.unbilled_states())
    and num_nonnulls(visit.invoice_id, visit.bill_to_invoice_id, visit.paid_at, visit.stripe_payment_intent_id) = 0
$$;

/** Whether no bill asks for the visit: its season has none yet, or only void ones. */
create function private.is_unbilled(visit public.jobs, plan public.seasonal_plans) returns boolean
  language sql stable set search_path = '' as $$
  select visit.payment_status in ('prepaid', 'unpaid', 'failed')
    and (plan.amount_billed_cents = 0
      or (select bool_and(status = 'void') from public.invoices where seasonal_plan_id = plan.id))
    and num_nonnulls(visit.invoice_id, visit.bill_to_invoice_id, visit.paid_at, visit.stripe_payment_intent_id) = 0
$$;

create function private.season_summary(plan public.seasonal_plans) returns json
  language sql stable set search_path = '' as $$
  select json_build_object(
    'total_visits', plan.total_visits,
    'visits_done', count(*) filter (where status = 'completed'),
    'visits_skipped', count(*) filter (where status in ('skipped', 'washed_out')),
    'visits_left', count(*) filter (where status = 'pending'),
    'visits_removable', count(*) filter (where private.is_removable(visit)),
    'billed_cents', plan.amount_billed_cents,
    'unbilled_cents', coalesce(
      sum(price * 100) filter (where status = 'completed' and private.is_unbilled(visit, plan)), 0)::integer,
    'billing_status', plan.billing_status)
  from public.jobs visit where seasonal_plan_id = plan.id and not archived
$$;

/** What a member is shown before they end the season. */
create function seasonal_plan_summary(p_plan_id uuid) returns json
  language plpgsql stable security definer set search_path = '' as $$
declare
  plan public.seasonal_plans;
begin
  select * into plan from public.seasonal_plans where id = p_plan_id;
  perform private.require(plan.user_id = any (array(select private.staff_of())));
  return private.season_summary(plan);
end $$;

/**
 * Multiplies the amounts of a visit's lines by `share`. Rounds running sums and not each line, so that no
 * cent gets lost.
 */
create function private.share_of_lines(lines json, share numeric) returns json
  language sql immutable set search_path = '' as $$
  select json_agg(
      case when line ? 'unit_price' then line || jsonb_build_object(
          'unit_price', round(private.number_of(line ->> 'unit_price') * share, 2), 'total', part)
        else line || jsonb_build_object('price', part) end
      order by place)
  from (
    select line, place,
      round(sum(amount) over upto * share, 2) - round((sum(amount) over upto - amount) * share, 2) as part
    from jsonb_path_query(lines::jsonb, '$[*] ? (@.type() == "object")') with ordinality list (line, place)
    cross join private.number_of(coalesce(line ->> 'total', line ->> 'price')) amount
    window upto as (order by place)
  ) shares
$$;

/**
 * The visit at its price outside a season. A season's price includes tax, but in the United States and Canada
 * a single visit gets tax on top. So the price is lowered until the total doesn't exceed the agreed one.
 */
create function private.as_single_visit(visit public.jobs) returns public.jobs
  language plpgsql stable set search_path = '' as $$
declare
  agreed integer := visit.price * 100;
  tax numeric;
  second_tax numeric;
  before_tax integer;
begin
  select rate, second_rate into tax, second_tax
    from public.profiles, private.taxes_of(id, visit.client_id, visit.quoted_gst_free)
    where id = visit.user_id and country in ('US', 'CA');
  if agreed > 0 and tax + second_tax > 0 then
    select max(cents) into before_tax
      from generate_series(-1, 1) near cross join floor(agreed / (1 + tax + second_tax) + near) cents
      where cents + round(cents * tax) + round(cents * second_tax) <= agreed;
    visit.price := before_tax / 100.0;
    visit.extra_items := private.share_of_lines(visit.extra_items, before_tax::numeric / agreed);
    visit.unit_line_items := private.share_of_lines(visit.unit_line_items, before_tax::numeric / agreed);
  end if;
  return visit;
end $$;

/**
 * Ends the season's billing, and archives its open visits without an invoice or payment. If `is_work_owed` is
 * true, the season's unbilled work becomes single visits, which can be invoiced.
 * The caller holds the business's `lock_series`.
 */
create function private.end_season(plan_id uuid, is_work_owed boolean) returns void
  language sql set search_path = '' as $$
  update public.jobs visit
    set payment_status = 'unpaid', seasonal_plan_id = null, frequency = null, agreed = null, visit_number = null,
      -- As with a season's bills, the client pays no card fee on top.
      end_after_visits = null, end_on_date = null, pass_fees_to_client = false,
      (price, extra_items, unit_line_items) = (
        select price, extra_items, unit_line_items from private.as_single_visit(visit))
    from public.seasonal_plans plan
    where is_work_owed and plan.id = plan_id and visit.seasonal_plan_id = plan.id and not visit.archived
      -- A skipped visit may still be done after all.
      and visit.status in ('completed', 'skipped') and private.is_unbilled(visit, plan);
  update public.seasonal_plans set billing_status = 'cancelled', next_billing_date = null where id = plan_id;
  update public.jobs visit set archived = true
    where seasonal_plan_id = plan_id and not archived and private.is_removable(visit)
$$;

/**
 * Members can also end a season by deleting its quote. The season's open visits are removed too, as they
 * couldn't be billed.
 */
create function private.end_season_of_quote() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.end_season(new.id, is_work_owed => true);
  return null;
end $$;
create trigger seasonal_plans_cancelled after update of billing_status on seasonal_plans
  for each row when (
    current_user = 'authenticated' and new.billing_status = 'cancelled' and old.billing_status <> 'cancelled'
  )
  execute function private.end_season_of_quote();
create trigger seasonal_plans_lock_series before update of billing_status on seasonal_plans
  for each statement execute function private.lock_own_series();

/** Ends the season, unless it has changed since the member confirmed `p_summary`. */
create function confirm_cancel_seasonal_plan(p_plan_id uuid, p_summary json) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  plan public.seasonal_plans;
begin
  select * into plan from public.seasonal_plans where id = p_plan_id;
  perform private.require(plan.user_id = any (array(select private.staff_of())));
  perform private.lock_series(plan.user_id);
  select * into plan from public.seasonal_plans where id = p_plan_id for no key update;
  if plan.billing_status = 'cancelled' then
    return json_build_object('already_cancelled', true);
  elsif plan.billing_status = 'processing' then
    return json_build_object('success', false);
  elsif p_summary::jsonb is distinct from private.season_summary(plan)::jsonb then
    return json_build_object('code', 'seasonal_summary_changed');
  end if;
  perform private.end_season(plan.id, is_work_owed => true);
  return json_build_object('success', true);
end $$;
