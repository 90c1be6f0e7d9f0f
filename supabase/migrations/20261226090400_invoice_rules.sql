/** Members write an invoice, but what became of its money comes from the server. */
create function private.guard_invoice() returns trigger
  language plpgsql set search_path = '' as $$
begin
  if current_user not in ('anon', 'authenticated') then
    return new;
  end if;
  if new.status in ('paid', 'refunded', 'disputed') and new.status is distinct from old.status
    or private.is_newly_set(new.paid_at, old.paid_at)
    or private.is_newly_set(new.accepted_at, old.accepted_at)
    or (new.stripe_payment_intent_id, new.replaced_payment_intent_id, new.checkout_session_id,
        new.checkout_expires_at, new.refund_type, new.refunded_at)
      is distinct from (old.stripe_payment_intent_id, old.replaced_payment_intent_id, old.checkout_session_id,
        old.checkout_expires_at, old.refund_type, old.refunded_at)
    -- A payment that went through the card processor is taken back by a refund alone.
    -- Its fee stays too, as a fee of 0 marks a payment that was recorded by hand.
    or old.status in ('paid', 'refunded', 'disputed') and old.stripe_payment_intent_id is not null
      and (new.stripe_fee is distinct from old.stripe_fee
        or new.status <> old.status and old.stripe_fee is distinct from 0) then
    raise exception 'invoice_stripe_columns_server_only';
  end if;
  return new;
end $$;
create trigger invoices_guard before insert or update on invoices
  for each row execute function private.guard_invoice();
create trigger invoices_server_columns before insert or update on invoices
  for each row execute function private.keep_server_columns(
    'email_status', 'resend_message_id', 'last_delivered_email', 'last_reminded_at', 'reminders_sent_count');

/**
 * An invoice and its visits become paid, and unpaid again, in one transaction: income that only one of
 * them knows of would be missing in the tax report.
 */
create function private.settle_jobs_of_invoice() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if new.status = 'paid' then
    update public.jobs set payment_status = 'paid', paid_at = coalesce(new.paid_at, now())
      where invoice_id = new.id
        and payment_status not in ('paid', 'prepaid', 'refunded', 'refund_pending', 'disputed');
  else
    update public.jobs
      set payment_status = case new.status when 'sent' then 'invoiced' else 'unpaid' end, paid_at = null
      where invoice_id = new.id and payment_status = 'paid';
  end if;
  return null;
end $$;
create trigger invoices_paid after update of status on invoices
  for each row when (new.status = 'paid' and old.status <> 'paid')
  execute function private.settle_jobs_of_invoice();
create trigger invoices_reopened after update of status on invoices
  for each row when (old.status = 'paid' and new.status in ('draft', 'sent', 'void', 'failed'))
  execute function private.settle_jobs_of_invoice();

-- Seasons are kept by the server. Members end one by deleting the quote that it came from.
create policy "staff cancel after its quote" on seasonal_plans for update
  using (
    user_id = any (array(select private.staff_of()))
    and exists (select from invoices where id = origin_quote_id and status = 'void')
  )
  with check (billing_status = 'cancelled');
create trigger seasonal_plans_server_columns before update on seasonal_plans
  for each row execute function private.keep_server_columns(
    'id', 'user_id', 'client_id', 'origin_quote_id', 'root_job_id', 'service_type', 'frequency', 'tzid',
    'start_date', 'next_billing_date', 'total_visits', 'visits_completed', 'total_payments', 'payments_made',
    'billing_day', 'visit_price_cents', 'monthly_amount_cents', 'season_total_cents', 'amount_billed_cents',
    'created_at');
