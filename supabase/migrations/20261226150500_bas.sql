-- The figures of the Australian activity statement (BAS), and which periods were lodged.

create table bas_lodgements (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  start_on date not null,
  end_on date not null,
  basis text not null check (basis in ('cash', 'accrual')),
  lodged_by_kind text not null check (lodged_by_kind in ('owner', 'office', 'accountant')),
  -- Limit the length here, as `private.protect` only limits texts that members write directly.
  note text check (length(note) <= 10000),
  -- The figures when the period was lodged
  labels json not null,
  lodged_at timestamptz not null default now(),
  unlodged_at timestamptz
);
create unique index on bas_lodgements (user_id, start_on, end_on, basis) where unlodged_at is null;
-- Only the functions below reach this table.
select private.protect('bas_lodgements');

/**
 * How much of a fully refunded invoice is missing in the recorded refunds. 0 if one of these has failed and
 * the others don't add up to the total: then nobody knows whether the rest was refunded.
 */
create function private.unrecorded_refund(invoice public.invoices) returns numeric
  language sql stable set search_path = '' as $$
  select case when bool_or(status in ('failed', 'canceled'))
        and coalesce(sum(amount) filter (where status not in ('failed', 'canceled')), 0) < invoice.total_amount then 0
      else greatest(invoice.total_amount - coalesce(sum(amount) filter (where status = 'succeeded'), 0), 0) end
  from public.invoice_refunds where invoice_id = invoice.id
$$;

/**
 * The figures of a period, and the sales and purchases behind them. Without `p_basis`, the basis is that on
 * which the period was lodged, or else the business's own.
 * On the cash basis, the tax is the same as in the app's reports (`src/tax/summaries.ts`), except for
 * invoices without a payment date: they count in no period.
 */
create function bas_report(p_business uuid, p_start date, p_end date, p_basis text default null) returns json
  language plpgsql stable security definer set search_path = ''
  -- Plan each call for its own arguments, so that the other basis costs nothing.
  set plan_cache_mode = force_custom_plan set jit = off set work_mem = '32MB' as $$
declare
  -- If there are more sales or purchases, none are listed.
  most_lines constant integer := 5000;
  business public.profiles;
  is_registered boolean;
  is_cash boolean;
  zone text := private.zone_of(p_business);
  first_moment timestamptz := p_start::timestamp at time zone zone;
  end_moment timestamptz := (p_end + 1)::timestamp at time zone zone;
  -- The share of tax in a price that includes it
  tax_share numeric;
  figures record;
  exact json;
  lodged public.bas_lodgements;
begin
  perform private.require(p_business = any (array(select private.reads_finances_of())));
  select * into strict business from public.profiles where id = p_business;
  select * into lodged from public.bas_lodgements
    where user_id = p_business and start_on = p_start and end_on = p_end and unlodged_at is null
      and (p_basis is null or basis = p_basis)
    order by lodged_at desc limit 1;
  is_cash := coalesce(p_basis, lodged.basis, business.gst_accounting_basis) = 'cash';
  -- A business that has given up its registration still owes the tax on earlier invoices that are paid later.
  is_registered := business.is_gst_registered or exists (
    select from public.invoices
    where user_id = p_business and type = 'invoice' and gst_amount > 0 and status not in ('draft', 'void')
      and (paid_at >= first_moment and paid_at < end_moment
        or coalesce(issue_date, (created_at at time zone zone)::date) between p_start and p_end))
    or exists (
      select from public.jobs
      where user_id = p_business and invoice_id is null and not archived
        and paid_at >= first_moment and paid_at < end_moment and (paid_taxes ->> 'rate')::numeric > 0);
  tax_share := case when business.custom_tax_rate > 0 then business.custom_tax_rate else 10 end;
  tax_share := case when is_registered then tax_share / (100 + tax_share) else 0 end;

  with invoices as not materialized (
    select i.*, private.amount_of(i) as amount, case when is_cash then (paid_at at time zone zone)::date
        else coalesce(issue_date, (created_at at time zone zone)::date) end as day,
      -- The price of the work, without the card fee that the client pays on top
      case when fees_passed and net_amount > 0 then net_amount else total_amount end as work
    from public.invoices i
    where user_id = p_business and type = 'invoice'
      and (is_cash and status = any (private.paid_invoice_statuses()) and paid_at >= first_moment and paid_at < end_moment
        or not is_cash and status not in ('draft', 'void')
          and coalesce(issue_date, (created_at at time zone zone)::date) between p_start and p_end)
  ),
  -- Work that was paid without an invoice. If no tax rate was stored with it, its tax is an estimate.
  jobs as materialized (
    select *, coalesce(round(price * rate / (1 + rate + second_rate), 2), price * tax_share) as tax,
      rate is null as is_estimated, (coalesce(paid_at, completed_at) at time zone zone)::date as day,
      payment_status in ('paid', 'disputed') as is_sale
    from public.jobs
    cross join json_to_record(paid_taxes) as taxes (rate numeric, second_rate numeric, gst_free boolean)
    where user_id = p_business and invoice_id is null and not archived
      and (paid_at >= first_moment and paid_at < end_moment
          and payment_status = any (private.received_states())
        or paid_at is null and completed_at >= first_moment and completed_at < end_moment
          and payment_status in ('paid', 'disputed'))
  ),
  refunds as materialized (
    select r.*, i.client_id, i.invoice_number, i.gst_free, (r.refunded_at at time zone zone)::date as day,
      case when i.total_amount > 0 then round(i.gst_amount
        * least(r.amount / i.total_amount, 1), 2) else 0 end as tax
    from (
      select id, invoice_id, amount, coalesce(fee_reversal, 0) as fee, refunded_at, status from public.invoice_refunds
      where user_id = p_business and refunded_at >= first_moment and refunded_at < end_moment
      union all
      select id, id, private.unrecorded_refund(i), 0, refunded_at, 'succeeded' from public.invoices i
      where user_id = p_business and type = 'invoice' and status = 'refunded'
        and refunded_at >= first_moment and refunded_at < end_moment
    ) r
    join public.invoices i on i.id = r.invoice_id
    where r.amount > 0
  ),
  purchases as materialized (
    select *, coalesce(needs_review, false) as is_held, case
        when not is_registered or gst_code <> 'gst' then 0
        when gst_code = 'gst' and gst_amount is not null then greatest(least(gst_amount, coalesce(amount, 0)), 0)
        when gst_included then coalesce(amount, 0) * tax_share
        else 0
      end as tax
    from public.expenses
    where user_id = p_business and date_incurred between p_start and p_end and gst_code is distinct from 'excluded'
  ),
  invoiced as materialized (
    select count(*) as count, coalesce(sum(amount), 0) as total,
      coalesce(sum(gst_amount), 0) as tax,
      coalesce(sum(amount) filter (where gst_free), 0) as tax_free,
      -- Leave out the fees of unpaid invoices, which are only estimates.
      coalesce(sum(stripe_fee) filter (where stripe_fee > 0 and status = any (private.paid_invoice_statuses())), 0) as fees,
      count(*) filter (where gst_amount = 0 and not gst_free and amount > 0) as untaxed_count,
      sum(amount) filter (where gst_amount = 0 and not gst_free) as untaxed,
      -- Allow for a small difference, as both amounts were rounded to cents.
      count(*) filter (where gst_amount > 0 and abs(work - gst_amount * 11) > 0.11) as unusual_count,
      count(*) filter (where fees_passed and gst_amount > 0 and work < amount) as surcharge_count,
      sum(amount - work) filter (where fees_passed and gst_amount > 0) / 11 as surcharge_tax,
      count(*) filter (where status = 'disputed') as disputed_count
    from invoices
  ),
  worked as materialized (
    select count(*) filter (where is_sale) as count, coalesce(sum(price) filter (where is_sale), 0) as total,
      coalesce(sum(tax) filter (where is_sale), 0) as tax,
      coalesce(sum(price) filter (where is_sale and gst_free), 0) as tax_free,
      count(*) filter (where is_sale and tax = 0 and not gst_free and price > 0) as untaxed_count,
      sum(price) filter (where is_sale and tax = 0 and not gst_free) as untaxed,
      count(*) filter (where is_sale and is_estimated) as estimated_count,
      sum(tax) filter (where is_sale and is_estimated) as estimated,
      count(*) filter (where not is_sale) as refunded_count
    from jobs
  ),
  refunded as materialized (
    select count(*) as count, coalesce(sum(amount), 0) as total, coalesce(sum(tax), 0) as tax,
      coalesce(sum(amount) filter (where gst_free), 0) as tax_free, coalesce(sum(fee), 0) as fees
    from refunds where status = 'succeeded'
  ),
  bought as materialized (
    select count(*) as count, coalesce(sum(tax), 0) as tax, count(*) filter (where amount is null) as no_amount_count,
      coalesce(sum(amount) filter (where is_capital), 0) as capital,
      coalesce(sum(amount) filter (where not is_capital), 0) as running
    from purchases where not is_held
  ),
  sale_lines as (
    select 'invoice' as kind, day, case when is_cash then 'payment' else 'issue' end as date_source,
      invoice_number, client_id, items -> 0 ->> 'description' as description, status, amount as total,
      gst_amount as gst, gst_free, false as estimated_gst,
      case when status = any (private.paid_invoice_statuses()) then coalesce(stripe_fee, 0) else 0 end as fee, id
    from invoices
    union all
    select 'cash job', day, case when paid_at is null then 'completion' else 'payment' end, null, client_id,
      service_type, payment_status, price, round(tax, 2), coalesce(gst_free, false),
      is_registered and is_estimated, 0, id
    from jobs where is_sale
    union all
    select 'refund', day, 'refund', invoice_number, client_id, null, status, -amount, -tax, gst_free, false, -fee,
      invoice_id
    from refunds where status = 'succeeded'
  )
  select invoiced.total + worked.total - refunded.total as g1,
    round(invoiced.tax + worked.tax - refunded.tax, 2) as a1,
    round(bought.tax, 2) as b1,
    invoiced.tax_free + worked.tax_free - refunded.tax_free as g3, bought.capital as g10, bought.running as g11,
    json_build_object('invoice_count', invoiced.count, 'cash_job_count', worked.count, 'refund_count', refunded.count,
      'purchases_count', bought.count, 'processing_fees', invoiced.fees - refunded.fees) as components,
    (select coalesce(json_agg(json_strip_nulls(json_build_object('code', code, 'count', count, 'amount', amount,
        'ends', ends))), '[]')
      from (values
        ('not_registered', not is_registered, null::bigint, null::numeric, null::date),
        ('period_open', p_end >= (now() at time zone zone)::date, null, null, p_end),
        ('zero_gst_sales', null, case when is_registered then invoiced.untaxed_count + worked.untaxed_count end,
          coalesce(invoiced.untaxed, 0) + coalesce(worked.untaxed, 0), null),
        ('gst_not_standard_share', null, unusual_count, null, null),
        ('surcharge_without_gst', null, surcharge_count, round(surcharge_tax, 2), null),
        ('estimated_job_gst', null, case when is_registered then estimated_count end, round(estimated, 2), null),
        ('undated_receipts', null, case when is_cash then (
          select count(*) from public.invoices
          where user_id = p_business and type = 'invoice' and status = 'paid' and paid_at is null) end, null, null),
        ('refunded_jobs_without_invoice', null, worked.refunded_count, null, null),
        ('refunds_needing_review', null, disputed_count + (
          select count(*) from refunds where status in ('pending', 'requires_action')), null, null),
        ('expenses_missing_amount', null, no_amount_count, null, null),
        ('expenses_held_for_review', null, (select count(*) from purchases where is_held), null, null),
        ('lines_truncated', greatest(invoiced.count + worked.count + refunded.count, bought.count) > most_lines,
          null, null, null)
      ) warning (code, applies, count, amount, ends)
      where coalesce(applies, count > 0)) as warnings,
    (select coalesce(json_agg(line), '[]') from (
      select kind, day as date, date_source, 'INV-' || invoice_number as reference,
        (select name from public.clients where id = client_id) as client,
        description, status, total, gst, gst_free, estimated_gst, fee, id
      from sale_lines where invoiced.count + worked.count + refunded.count <= most_lines
      order by day, invoice_number, kind, id) line) as sales,
    (select coalesce(json_agg(line), '[]') from (
      select date_incurred as date, vendor, description, category, gst_code, is_capital, amount, round(tax, 2) as gst,
        receipt_url is not null as has_receipt, source, id
      from purchases where not is_held and bought.count <= most_lines
      order by date_incurred, id) line) as purchases
  into strict figures
  from invoiced, worked, refunded, bought;

  -- The app lists changes since the lodgement in this order. G2 is 0, as there are no exports.
  exact := json_build_object('G1', figures.g1, '1A', figures.a1, '1B', figures.b1, 'net', figures.a1 - figures.b1,
    'G2', 0, 'G3', figures.g3, 'G10', figures.g10, 'G11', figures.g11);
  return json_build_object(
    'version', 1,
    'period', json_build_object('start', p_start, 'end', p_end, 'basis', case when is_cash then 'cash' else 'accrual' end),
    'business', json_build_object('name', business.business_name, 'abn', business.business_abn,
      'registered', is_registered),
    'labels', exact,
    -- The form takes whole dollars, with the cents cut off, and works out the net amount from them.
    'labels_whole', json_build_object('G1', trunc(figures.g1), '1A', trunc(figures.a1), '1B', trunc(figures.b1),
      'net', trunc(figures.a1) - trunc(figures.b1), 'G2', 0, 'G3', trunc(figures.g3), 'G10', trunc(figures.g10),
      'G11', trunc(figures.g11)),
    'lodgement', case when lodged.id is not null then json_build_object('id', lodged.id,
      'lodged_at', lodged.lodged_at, 'lodged_by_kind', lodged.lodged_by_kind, 'note', lodged.note) end,
    'since_lodgement', case when lodged.id is not null then (
      select json_object_agg(key, value::numeric - (lodged.labels ->> key)::numeric) from json_each_text(exact)) end,
    'components', figures.components,
    'warnings', figures.warnings,
    'sales', figures.sales,
    'purchases', figures.purchases);
end $$;

/** Stores the period's figures, so that later changes show. Called again, it changes nothing. */
create function bas_mark_lodged(p_business uuid, p_start date, p_end date, p_basis text default null,
    p_note text default null)
  returns void
  language sql security definer set search_path = '' as $$
  -- `bas_report` checks the caller.
  insert into public.bas_lodgements (user_id, start_on, end_on, basis, lodged_by_kind, note, labels)
    select p_business, p_start, p_end, report -> 'period' ->> 'basis',
      case when auth.uid() = p_business then 'owner'
        when p_business in (select private.sees_finances_of()) then 'office' else 'accountant' end,
      p_note, report -> 'labels'
    from public.bas_report(p_business, p_start, p_end, p_basis) report
    on conflict do nothing
$$;

/**
 * Marks a period as not lodged after all. Accountants can only do this if an accountant marked it as lodged.
 */
create function bas_unlodge(p_business uuid, p_lodgement uuid) returns void
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.require(p_business = any (array(select private.sees_finances_of()))
    or p_business = any (array(select private.books_of())) and exists (
      select from public.bas_lodgements
      where id = p_lodgement and user_id = p_business and lodged_by_kind = 'accountant'));
  update public.bas_lodgements set unlodged_at = now()
    where id = p_lodgement and user_id = p_business and unlodged_at is null;
end $$;
