-- The reads of the bank feed answer the same as before, but no longer take longer with each invoice of the business.

/** All that lines of these days can have to do with: what is open, was paid since, or is named by one of them. */
create or replace function invoices_for_bank(p_user_id uuid, p_since date) returns setof invoices
  language sql stable set search_path = '' as $$
  select * from public.invoices
  where user_id = p_user_id and type = 'invoice' and (
    status in ('sent', 'processing', 'failed') or paid_at >= p_since
    -- Not `= any (array(...))`, which compares each invoice with every id.
    or id in (
      select unnest(invoice_ids) from public.bank_feed_transactions
      where user_id = p_user_id and (posted_on >= p_since or posted_on is null)))
$$;

/** What waits for the owner in the bank feed. Row security hides it from everybody else. */
create or replace function get_bank_feed_attention() returns json
  language sql stable set search_path = '' as $$
  -- In a select of its own, the business is looked up once, not for each line.
  with lines as (
    select * from public.bank_feed_transactions
    where user_id = (select public.get_business_id()) and amount_cents > 0
      and (posted_on >= current_date - 90 or posted_on is null)
  ), banks as (
    select * from public.bank_feed_connections
    where user_id = (select public.get_business_id()) and status <> 'disconnected'
  )
  select json_build_object(
    'needs_yes', (select count(*) from lines
      where match_action in ('best_guess', 'review') and status <> 'void' and not historic),
    'reversed', (select count(*) from lines
      where match_action in ('auto_confirmed', 'confirmed') and match_reason = 'reversed'),
    'broken', (select count(*) from banks where status = 'inactive' or sync_error <> 'incomplete'),
    'connections', (select count(*) from banks),
    'last_synced_at', (select max(last_synced_at) from banks))
$$;
