-- Refunds and lost disputes. Tax reports subtract the rows with the status "succeeded" from the income.
create table invoice_refunds (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  invoice_id uuid not null,
  amount numeric(12, 2) not null,
  -- How much of the card fee the business got back.
  fee_reversal numeric(12, 2),
  refunded_at timestamptz,
  status text not null check (status in ('succeeded', 'pending', 'requires_action', 'failed', 'canceled')),
  provider_ref text unique,
  constraint invoice_refunds_invoice_id_fkey
    foreign key (invoice_id, user_id) references invoices (id, user_id) deferrable
);
create index on invoice_refunds (user_id, refunded_at);
create index on invoice_refunds (invoice_id);

select private.protect('invoice_refunds');
create policy "staff read" on invoice_refunds for select to authenticated
  using (user_id = any (array(select private.staff_of())));

/**
 * Adds to the newest refund what the business got back of the card fee since the last report. The processor
 * reports only the total.
 */
create function private.share_fee_reversal(invoice uuid, total numeric) returns void
  language sql set search_path = '' as $$
  with succeeded as (select * from public.invoice_refunds where invoice_id = invoice and status = 'succeeded')
  update public.invoice_refunds
    set fee_reversal = greatest(fee_reversal + total - (select sum(fee_reversal) from succeeded), 0)
    where id = (select id from succeeded order by refunded_at desc, fee_reversal, id limit 1)
$$;

/**
 * Stores all refunds of a payment as the processor listed them at `p_read_at`, and updates its invoice.
 * `p_refunds` is [{ref, cents, status, at, is_dispute}], with the lost disputes. `p_is_disputed` says whether the
 * bank still has to decide. A partial refund leaves the invoice paid.
 */
create function record_card_refunds(p_payment_intent_id text, p_refunds json, p_fee_refunded_cents integer,
    p_is_disputed boolean, p_read_at timestamptz)
  returns void
  language plpgsql set search_path = '' as $$
declare
  invoice public.invoices;
  payment public.card_payments;
  returned integer;
  promised integer;
  state text;
begin
  select * into invoice from public.invoices
    where id = (select invoice_id from public.card_payments where payment_intent_id = p_payment_intent_id)
    for no key update;
  -- If two lists are read at the same time, the older one may arrive last: ignore it.
  update public.card_payments set refunds_read_at = p_read_at
    where payment_intent_id = p_payment_intent_id and status = 'succeeded'
      and (refunds_read_at is null or refunds_read_at <= p_read_at)
    returning * into payment;
  if not found then
    return;
  end if;
  -- A returned bank debit is a lost dispute from the beginning.
  if p_is_disputed
    or exists (select from json_to_recordset(p_refunds) as refund (is_dispute boolean) where is_dispute) then
    perform private.mail_owner('disputed_payment', payment);
  end if;
  select coalesce(sum(cents) filter (where status = 'succeeded'), 0),
      coalesce(sum(cents) filter (where status not in ('failed', 'canceled')), 0)
    into returned, promised
    from json_to_recordset(p_refunds) as refund (cents integer, status text);

  -- If this isn't the payment that paid the invoice, it usually wasn't income, so its refund isn't recorded.
  -- Once the whole payment is refunded, the client can pay the invoice again.
  if invoice.stripe_payment_intent_id is distinct from p_payment_intent_id then
    update public.card_payments set is_unmatched = returned < amount_cents where id = payment.id;
    return;
  end if;

  insert into public.invoice_refunds (user_id, invoice_id, provider_ref, amount, fee_reversal, status, refunded_at)
    select invoice.user_id, invoice.id, ref, cents / 100.0, 0, status, coalesce(at, now())
    from json_to_recordset(p_refunds) as refund (ref text, cents integer, status text, at timestamptz)
    on conflict (provider_ref) do update set status = excluded.status;
  -- If a lost dispute is won later, the list no longer has it.
  update public.invoice_refunds set status = 'canceled'
    where invoice_id = invoice.id and provider_ref not in (select value ->> 'ref' from json_array_elements(p_refunds));
  perform private.share_fee_reversal(invoice.id, p_fee_refunded_cents / 100.0);

  state := case when p_is_disputed then 'disputed' when returned >= payment.amount_cents then 'refunded' else 'paid' end;
  update public.invoices
    set status = state,
      refund_type = case when returned >= payment.amount_cents then 'full' when returned > 0 then 'partial' end,
      refunded_at = (select max(refunded_at) from public.invoice_refunds
        where invoice_id = invoice.id and status = 'succeeded')
    where id = invoice.id;
  -- While a full refund is on its way, the invoice stays "paid", but its visits show the refund.
  update public.jobs
    set payment_status = case when state = 'paid' and promised >= payment.amount_cents then 'refund_pending' else state end
    where invoice_id = invoice.id and payment_status in ('paid', 'refund_pending');
end $$;

revoke execute on function record_card_refunds from public, anon, authenticated;
grant execute on function record_card_refunds to service_role;

-- A full refund closes the balances of prepaid visits, but a partial one doesn't: nobody knows for which
-- visits it was. If the full refund fails after all, the invoice gets the status "paid" again, which opens
-- the balances.
create trigger invoices_prepaid_refunded after update of refund_type on invoices
  for each row when (new.refund_type = 'full' and old.refund_type is distinct from 'full')
  execute function private.close_prepaid_balances();
