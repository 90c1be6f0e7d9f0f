/** Counts finished work by what became of its money: the badges show it. The page itself is empty. */
create function get_invoice_history_page(p_search text default null, p_status text default null,
    p_cursor_date text default null, p_cursor_id text default null, p_job_id text default null,
    p_from date default null, p_to date default null, p_limit integer default null)
  returns json
  language plpgsql stable security definer set search_path = '' as $$
declare
  business uuid := public.get_business_id();
  counts json;
begin
  perform private.require(business = any (array(select private.staff_of())));
  select json_build_object(
      'toInvoice', count(*) filter (where state = 'unpaid'),
      'owed', count(*) filter (where state in ('invoiced', 'sent', 'processing', 'failed')),
      'paid', count(*) filter (where state = 'paid'))
    into counts
    from (
      select payment_status as state from public.jobs
      where user_id = business and status = 'completed' and not archived
        -- A season is paid by its bills, and a look at the site costs nothing.
        and seasonal_plan_id is null and quote_visit_id is null
      union all
      select status from public.invoices i
      where user_id = business and type = 'invoice'
        and not exists (select from public.jobs
          where user_id = business and invoice_id = i.id and not archived)
    ) history;
  return json_build_object(
    'rows', '[]'::json, 'counts', counts, 'stats', json_build_object('toInvoice', 0, 'owed', 0, 'paid', 0),
    'totalCount', 0, 'profile', null, 'nextCursor', null);
end $$;
