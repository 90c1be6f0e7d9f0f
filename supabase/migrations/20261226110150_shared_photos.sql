/**
 * The paths of the photos that an invoice or a quote shows, newest first: its own, and those of its visits.
 * Some have many visits, so only 20 photos are shown.
 */
create function shared_photos(p_invoice_id uuid) returns setof text
  language sql stable set search_path = '' as $$
  with document as (select * from public.invoices where id = p_invoice_id),
  visits (id, after, until) as (
    select id, '-infinity'::timestamptz, 'infinity'::timestamptz from public.jobs
      where invoice_id = p_invoice_id or quote_visit_id = p_invoice_id
        -- Visits that were added to the invoice, unless they have got an invoice of their own
        or bill_to_invoice_id = p_invoice_id and invoice_id is null and not archived
    union all
    select used.job_id, '-infinity', 'infinity'
      from public.prepaid_balances balance join public.prepaid_uses used on used.balance_id = balance.id
      where balance.invoice_id = p_invoice_id
    union all
    -- A season's bill shows the photos since the bill before it. The last bill also shows all later ones.
    select visit.id,
      coalesce((
        select max(earlier.created_at) from public.invoices earlier
        where earlier.seasonal_plan_id = plan.id and earlier.installment_number < bill.installment_number
          and earlier.status <> 'void'), '-infinity'),
      case when bill.installment_number = plan.total_payments then 'infinity' else bill.created_at end
      from document bill
      join public.seasonal_plans plan on plan.id = bill.seasonal_plan_id
      join public.jobs visit on visit.seasonal_plan_id = plan.id and visit.invoice_id is null and not visit.archived
  ),
  shared as (
    select storage_path, created_at from public.job_photos where invoice_id = p_invoice_id and shared_with_client
    union
    select storage_path, created_at from public.job_photos join visits on job_id = visits.id
      where shared_with_client and created_at > after and created_at <= until
  )
  select storage_path from shared order by created_at desc limit 20;
$$;
revoke execute on function shared_photos from public, anon, authenticated;
grant execute on function shared_photos to service_role;
