-- What follows when a client accepts the offer of a season: its plan waits for the first visit, and then come
-- the monthly bills.

/**
 * The plan that an offer describes in `quote_meta`; null if its terms aren't complete. `seasonalQuoteTerms`
 * has the same rule.
 */
create function private.offered_season(quote public.invoices) returns public.seasonal_plans
  language plpgsql immutable set search_path = '' as $$
declare
  plan public.seasonal_plans;
begin
  plan := json_populate_record(plan, quote.quote_meta);
  plan.user_id := quote.user_id;
  plan.client_id := quote.client_id;
  plan.origin_quote_id := quote.id;
  plan.season_total_cents := coalesce(plan.season_total_cents, plan.visit_price_cents * plan.total_visits);
  if plan.service_type ~ '\S' and plan.frequency ~ '\S' and plan.start_date is not null
    and plan.next_billing_date is not null and plan.billing_day in (1, 15)
    and least(plan.total_visits, plan.visit_price_cents, plan.total_payments) > 0
    and plan.season_total_cents = plan.visit_price_cents * plan.total_visits
    and plan.season_total_cents > plan.monthly_amount_cents * (plan.total_payments - 1)
    and plan.season_total_cents <= plan.monthly_amount_cents * plan.total_payments then
    return plan;
  end if;
  return null;
exception when data_exception then
  -- Members write the terms, so they may be invalid. The client can still accept the quote.
  return null;
end $$;

create function private.add_accepted_season() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  plan public.seasonal_plans := private.offered_season(new);
begin
  if plan.user_id is not null then
    plan := private.add_season(plan);
  end if;
  if plan.id is not null then
    perform private.tell_season_accepted(plan);
  end if;
  return null;
end $$;
create trigger invoices_season_accepted after update of accepted_at on invoices
  for each row when (
    old.accepted_at is null and new.accepted_at is not null and new.type = 'quote' and new.client_id is not null
    and new.quote_meta ->> 'type' = 'seasonal'
  )
  execute function private.add_accepted_season();

/** A season is billed once its first visit is booked. */
create function private.is_bill_due(plan public.seasonal_plans) returns boolean
  language sql stable set search_path = '' as $$
  select plan.billing_status = 'active' and plan.root_job_id is not null
    and plan.payments_made < plan.total_payments and plan.next_billing_date <= private.today_of(plan.user_id)
$$;

create function seasons_to_bill() returns setof seasonal_plans
  language sql stable set search_path = '' as $$
  select * from public.seasonal_plans plan
  -- In some time zones, it is already tomorrow.
  where billing_status = 'active' and next_billing_date <= current_date + 1 and private.is_bill_due(plan)
    and private.is_day_at(user_id) and private.may_try('season', id)
$$;

/**
 * Adds the season's next bill, a draft for `private.add_drafts`. Returns false if no bill is due any more.
 */
create function add_season_bill(p_draft json) returns boolean
  language plpgsql set search_path = '' as $$
declare
  bill public.invoices := json_populate_record(null::public.invoices, p_draft);
  plan public.seasonal_plans;
begin
  -- Ending a season takes this lock too, as it depends on which bills there are.
  perform private.lock_series(bill.user_id);
  select * into plan from public.seasonal_plans where id = bill.seasonal_plan_id for no key update;
  if (private.is_bill_due(plan) and bill.installment_number = plan.payments_made + 1) is not true then
    return false;
  end if;
  perform private.add_drafts(json_build_array(p_draft));
  if bill.installment_number < plan.total_payments then
    plan.next_billing_date := plan.next_billing_date + interval '1 month';
  else
    plan.next_billing_date := null;
  end if;
  update public.seasonal_plans
    set payments_made = payments_made + 1, amount_billed_cents = amount_billed_cents + bill.total_amount * 100,
      next_billing_date = plan.next_billing_date,
      billing_status = case
        when p_draft ->> 'way' = 'charge' then 'processing'
        when plan.next_billing_date is null then 'completed'
        else 'active' end
    where id = plan.id;
  perform private.tell_unsent_bill(bill.id);
  return true;
end $$;

select cron.schedule('bill-seasons', '1-59/5 * * * *', $$
  select private.call_function('bill-seasons') where exists (select from public.seasons_to_bill())
$$);

revoke execute on function seasons_to_bill, add_season_bill from public, anon, authenticated;
grant execute on function seasons_to_bill, add_season_bill to service_role;
