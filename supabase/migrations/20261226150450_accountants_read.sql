-- On our site accountants read the books of the businesses that have invited them. Their browser calls as
-- `anon`, with the session of `site_keys` in one header and the business in another.

/**
 * The businesses whose books the caller may open. A business without a name gets its owner's name, as in its
 * mails.
 */
create function books_to_read() returns table (id uuid, name text, country text, tzid text)
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require(private.site_email() is not null);
  return query
    select p.id, coalesce(nullif(trim(p.business_name), ''), trim(p.full_name)), p.country, p.tzid from public.profiles p
    where p.id in (select private.books_of());
end $$;

/**
 * The business whose books the caller has open. Throws if they may not read them, as the books would look
 * empty if no rows were returned.
 */
create function private.open_books() returns uuid
  language plpgsql stable security definer set search_path = '' as $$
declare
  business uuid := nullif(current_setting('request.headers', true), '')::json ->> 'x-site-business';
begin
  if business is not null then
    perform private.require(business in (select private.books_of()));
  end if;
  return business;
end $$;

-- Only accountants read these tables as `anon`, so `anon` gets single columns. The app reads whole rows, but
-- always as a member.
-- Members' policies for reading them are for `authenticated` alone. If they were for `anon` too, the
-- planner's estimates would be far too low: it would expect a single row, and join the thousands of rows of a
-- year one by one.
revoke select on profiles, clients, invoices, invoice_refunds, jobs, expenses from anon;

grant select (id, business_name, country, tzid, is_gst_registered, custom_tax_rate) on profiles to anon;
create policy "accountant" on profiles for select to anon using (id = (select private.open_books()));

grant select (
  id, user_id, client_id, seasonal_plan_id, type, status, invoice_number, items, created_at, issue_date, due_date, paid_at,
  refunded_at, total_amount, net_amount, gst_amount, secondary_tax_amount, secondary_tax_label, fees_passed, stripe_fee,
  stripe_payment_intent_id
) on invoices to anon;
create policy "accountant" on invoices for select to anon
  using (user_id = (select private.open_books()) and type = 'invoice' and status <> 'draft');

grant select (id, user_id, invoice_id, amount, fee_reversal, refunded_at, status) on invoice_refunds to anon;
create policy "accountant" on invoice_refunds for select to anon using (user_id = (select private.open_books()));

-- Paid visits, with the columns from which the income is computed. The visits of a paid invoice are included,
-- whatever their own status. If they were missing, the accountant's report would count the invoice by itself,
-- unlike the owner's.
grant select (
  id, user_id, client_id, invoice_id, service_type, price, completed_at, archived, payment_status, paid_at, paid_taxes,
  stripe_payment_intent_id, pass_fees_to_client
) on jobs to anon;
create policy "accountant" on jobs for select to anon using (
  user_id = (select private.open_books()) and not archived and (
    payment_status = any (private.received_states())
    or exists (select from invoices where id = invoice_id and status = any (private.paid_invoice_statuses()))
  )
);

-- Only the clients of the rows above
grant select (id, user_id, name, pass_fees) on clients to anon;
create policy "accountant" on clients for select to anon using (
  user_id = (select private.open_books()) and (
    exists (select from invoices where client_id = clients.id) or exists (select from jobs where client_id = clients.id)
  )
);

grant select (
  id, user_id, description, vendor, category, amount, gst_included, gst_code, gst_amount, is_capital, date_incurred,
  receipt_url, needs_review
) on expenses to anon;
-- An expense that is held for review may not be the business's own.
create policy "accountant" on expenses for select to anon
  using (user_id = (select private.open_books()) and needs_review is not true);

create function private.reads_finances_of() returns setof uuid
  language sql stable security definer set search_path = '' as $$
  select private.sees_finances_of() union all select private.books_of()
$$;
