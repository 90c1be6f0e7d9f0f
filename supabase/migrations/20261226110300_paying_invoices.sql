-- How an invoice becomes paid. A trigger marks its visits as paid.

create table card_payments (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  invoice_id uuid not null,
  -- For a pay page, the id of its checkout session: the page has no payment intent until the client pays.
  intent_id text not null unique,
  -- Null while the payment is "open". Refunds and disputes refer to the payment by this id.
  payment_intent_id text unique,
  via text not null check (via in ('charge', 'sheet', 'checkout')),
  -- The ways to pay that a pay page offers, such as "card" and "payto".
  page_methods text[],
  -- Such as "Visa ending in 4242", as far as the processor tells
  paid_with text,
  status text not null default 'open' check (status in ('open', 'settling', 'succeeded', 'failed', 'canceled')),
  amount_cents integer not null,
  -- The money arrived, but the invoice had been changed or closed. The owner has to sort that out.
  is_unmatched boolean not null default false,
  -- An unmatched payment was sorted out when the invoice was marked paid. Reset when the invoice is reopened.
  is_sorted_out boolean not null default false,
  -- A referral credit has lowered the fee. It is used up if the money arrives.
  uses_credit boolean not null default false,
  -- When we last asked the processor for refunds and disputes of this payment
  refunds_read_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint card_payments_invoice_id_fkey
    foreign key (invoice_id, user_id) references invoices (id, user_id) deferrable
);
create unique index card_payments_one_running on card_payments (invoice_id) where status in ('open', 'settling');
create index on card_payments (user_id);
create index on card_payments (invoice_id);
create trigger card_payments_version before update on card_payments
  for each row execute function private.set_version();
-- Without a policy, only the server reaches this table.
select private.protect('card_payments');

/**
 * Whether the client's latest AutoPay charge failed. Charges from before the client last set up AutoPay don't
 * count. A charge that is refused before it begins has no row in `card_payments`. The app selects this like a
 * column.
 */
create function was_declined(authority payment_authorities) returns boolean
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require(authority.merchant_id = any (array(select private.staff_of())));
  return exists (
    select from (
      select state
      from public.invoices left join public.card_payments payment on payment.invoice_id = invoices.id and via = 'charge'
      cross join lateral (select coalesce(payment.status, invoices.status), coalesce(payment.created_at, invoices.updated_at))
        charge (state, began_at)
      where invoices.user_id = authority.merchant_id and client_id = authority.client_id
        and state in ('settling', 'succeeded', 'failed')
        and began_at > all (
          select used_at from public.setup_links where client_id = authority.client_id and used_at is not null)
      order by began_at desc limit 1) latest
    where state = 'failed');
end $$;

create function private.why_not_payable(invoice public.invoices) returns text
  language sql immutable set search_path = '' as $$
  select case
    when invoice.id is null then 'invoice_not_found'
    when invoice.type = 'quote' then 'is_quote'
    when invoice.status = 'paid' then 'already_paid'
    when invoice.status in ('void', 'refunded', 'disputed') then 'invoice_closed'
  end
$$;

/**
 * The amount that was paid or, before the payment, the amount owed without the card fee: only clients who pay
 * online are asked for the fee. The app and the edge functions have the same rule in
 * `_shared/invoices/amountAsked.ts`.
 */
create function private.amount_of(invoice public.invoices) returns numeric
  language sql immutable
  -- Without `set search_path`, the database can inline this function.
  return case
    when invoice.fees_passed and invoice.net_amount > 0 and invoice.net_amount < invoice.total_amount
      and invoice.status <> all (private.paid_invoice_statuses()) then invoice.net_amount
    else invoice.total_amount
  end;

create function private.has_running_payment(invoice uuid) returns boolean
  language sql stable set search_path = '' as $$
  select exists (select from public.card_payments where invoice_id = invoice and status in ('open', 'settling'))
$$;

/**
 * Marks an invoice as paid by other means than the card processor. Returns null, or why it is refused.
 * It is refused while a payment is open at the processor: close that payment first, or the client could pay
 * twice.
 * The card fee becomes 0, which marks a payment that staff can take back.
 * `p_changes` has the columns that the payment changes, such as the total after a tip. Without it, the card
 * fee is taken off the total.
 * `p_received_cents` is what arrived, if that was less than the total but counts as payment in full. A
 * deposit of this amount that the bank shows later can be recognised as this payment.
 *
 * An online payment may have arrived after the invoice had been changed or closed. The owner then has to sort
 * that out. This function marks the online payment as sorted out in two cases. Either a member marks the
 * invoice as paid (`p_is_by_hand`), and the owner has had the e-mail about the online payment. Or the client
 * has paid in two parts: the online payment and `p_received_cents` together are no more than the total.
 */
create function mark_invoice_paid(p_invoice_id uuid, p_paid_at timestamptz default null, p_changes json default null,
    p_received_cents bigint default null, p_is_by_hand boolean default false)
  returns text
  language plpgsql set search_path = '' as $$
declare
  invoice public.invoices;
  paid public.invoices;
begin
  select * into invoice from public.invoices where id = p_invoice_id for no key update;
  if private.why_not_payable(invoice) is not null then
    return private.why_not_payable(invoice);
  end if;
  -- If an invoice is "processing" without a payment at the processor, its charge has stalled. It can be
  -- marked as paid.
  if private.has_running_payment(invoice.id)
    or (invoice.status = 'processing' or invoice.processing_at is not null)
      and num_nonnulls(invoice.stripe_payment_intent_id, invoice.checkout_session_id) > 0 then
    return 'race_condition';
  end if;
  p_changes := coalesce(p_changes, json_build_object('total_amount', private.amount_of(invoice), 'fees_passed', false));
  paid := json_populate_record(invoice, p_changes);
  update public.invoices
    set status = 'paid', paid_at = coalesce(p_paid_at, now()), stripe_fee = 0,
      items = paid.items, total_amount = paid.total_amount, fees_passed = paid.fees_passed,
      gst_amount = paid.gst_amount, secondary_tax_amount = paid.secondary_tax_amount,
      -- If the client paid the fee, `net_amount` is the price of the work, which the printed invoice shows.
      net_amount = case when paid.fees_passed then net_amount else paid.total_amount end,
      before_payment = (
        select json_object_agg(key, value) from (
          select * from json_each(row_to_json(invoice))
            where key in ('net_amount', 'stripe_fee') or key in (select json_object_keys(p_changes))
          union all select 'received_cents', to_json(p_received_cents) where p_received_cents is not null) as kept),
      processing_at = null, stripe_payment_intent_id = null,
      replaced_payment_intent_id = coalesce(stripe_payment_intent_id, replaced_payment_intent_id)
    where id = invoice.id;
  update public.card_payments
    set is_sorted_out = coalesce(p_received_cents + amount_cents <= paid.total_amount * 100, false)
      or p_is_by_hand and not exists (
        select from public.notices where user_id = invoice.user_id and kind = 'unmatched_payment'
          and about = card_payments.id::text and mail_due_at is not null)
    where invoice_id = invoice.id and is_unmatched;
  return null;
end $$;

/** Restores the lines and amounts that `mark_invoice_paid` changed, if the invoice is reopened. */
create function private.restore_before_payment() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new := json_populate_record(new, old.before_payment);
  new.before_payment := null;
  return new;
end $$;
-- Triggers run in the order of their names: this one after those that keep members from changing a paid
-- invoice.
create trigger invoices_unpaid before update of status on invoices
  for each row when (private.is_reopened(old.status, new.status))
  execute function private.restore_before_payment();

/** Marks the invoice as waiting for the bank. `intent` is null until we know whether the bank was asked. */
create function private.set_invoice_processing(invoice uuid, intent text) returns void
  language sql set search_path = '' as $$
  update public.invoices
    set status = 'processing', processing_at = coalesce(processing_at, now()), stripe_payment_intent_id = intent
    where id = invoice;
$$;

/** The business's referral credits that no other running payment uses */
create function free_referral_credits(p_invoice_id uuid) returns numeric
  language sql stable set search_path = '' as $$
  select referral_fee_credits - (
    select count(*) from public.card_payments
    where user_id = business.id and uses_credit and status in ('open', 'settling') and invoice_id <> p_invoice_id)
  from public.invoices join public.profiles business on business.id = user_id where invoices.id = p_invoice_id
$$;

/**
 * Reserves an invoice for one prepared payment. Returns null, or why it is refused. Only a charge locks the
 * invoice against edits: a client may open a pay page and walk away.
 * `p_uses_credit` is true if a referral credit has lowered the fee. The credit is reserved here too, as other
 * payments may begin at this moment.
 */
create function begin_card_payment(p_invoice_id uuid, p_intent_id text, p_via text, p_amount_cents integer,
    p_expires_at timestamptz default null, p_page_methods text[] default null, p_uses_credit boolean default false)
  returns text
  language plpgsql set search_path = '' as $$
declare
  invoice public.invoices;
begin
  select * into invoice from public.invoices where id = p_invoice_id for no key update;
  if private.why_not_payable(invoice) is not null then
    return private.why_not_payable(invoice);
  end if;
  if invoice.status = 'processing' or invoice.processing_at is not null or exists (
      select from public.card_payments
      where invoice_id = invoice.id and (status = 'settling' or status = 'open' and via = 'charge')) then
    return 'race_condition';
  end if;
  if private.has_running_payment(invoice.id) then
    return 'checkout_active';
  end if;
  if exists (select from public.card_payments where invoice_id = invoice.id and is_unmatched) then
    return 'unmatched_payment';
  end if;
  if invoice.total_amount * 100 is distinct from p_amount_cents then
    return 'invoice_changed';
  end if;
  if p_uses_credit then
    perform from public.profiles where id = invoice.user_id for no key update;
    if public.free_referral_credits(invoice.id) <= 0 then
      -- Another payment took the last credit. This one can be prepared anew, with the full fee.
      return 'checkout_active';
    end if;
  end if;

  insert into public.card_payments (user_id, invoice_id, intent_id, via, page_methods, amount_cents, uses_credit)
    values (invoice.user_id, invoice.id, p_intent_id, p_via, p_page_methods, p_amount_cents, p_uses_credit);
  if p_via = 'charge' then
    perform private.set_invoice_processing(invoice.id, null);
  elsif p_via = 'checkout' then
    update public.invoices set checkout_session_id = p_intent_id, checkout_expires_at = p_expires_at
      where id = invoice.id;
  end if;
  return null;
end $$;

create function private.settle_invoice(invoice uuid, intent text, fee numeric) returns void
  language sql set search_path = '' as $$
  -- One visit carries the fee, so that a sum over visits counts it once.
  update public.jobs set stripe_fee = fee
    where id = (select id from public.jobs where invoice_id = invoice order by archived, created_at, id limit 1)
      and payment_status <> 'prepaid';
  update public.invoices
    set status = 'paid', paid_at = now(), processing_at = null, stripe_payment_intent_id = intent, stripe_fee = fee,
      net_amount = case when fees_passed then net_amount else total_amount - fee end
    where id = invoice;
$$;

/**
 * Ends the invoice's wait for the bank. `state` is "failed", or "sent" if the bank was never asked. The
 * payment intent and `processing_at` are cleared, as they keep an invoice from being edited and sent.
 */
create function private.end_invoice_processing(invoice uuid, state text) returns void
  language sql set search_path = '' as $$
  update public.invoices
    set status = case when status = 'processing' then state else status end, processing_at = null,
      stripe_payment_intent_id = null
    where id = invoice and status <> all (private.paid_invoice_statuses());
$$;

/**
 * Stores the status that the processor reports for a payment, and updates its invoice. Reports come twice and
 * out of order, so a payment never returns to an earlier status. Returns its present status.
 */
create function record_card_payment(p_intent_id text, p_status text, p_payment_intent_id text default null,
    p_fee_cents integer default null, p_paid_with text default null)
  returns text
  language plpgsql set search_path = '' as $$
declare
  invoice public.invoices;
  payment public.card_payments;
  is_owed boolean;
begin
  select * into strict invoice from public.invoices
    where id = (select invoice_id from public.card_payments where intent_id = p_intent_id) for no key update;
  select * into payment from public.card_payments where intent_id = p_intent_id;
  if p_status = 'open' or payment.status = 'succeeded'
    or payment.status in ('failed', 'canceled') and p_status <> 'succeeded' then
    return payment.status;
  end if;

  is_owed := (private.why_not_payable(invoice) is null and invoice.total_amount * 100 = payment.amount_cents) is true;
  update public.card_payments
    set status = p_status, is_unmatched = p_status = 'succeeded' and not is_owed, updated_at = clock_timestamp(),
      payment_intent_id = coalesce(p_payment_intent_id, payment_intent_id),
      paid_with = coalesce(p_paid_with, paid_with)
    where id = payment.id;
  if p_status = 'succeeded' and payment.uses_credit then
    update public.profiles set referral_fee_credits = greatest(referral_fee_credits - 1, 0) where id = payment.user_id;
  end if;

  if p_status = 'settling' then
    if private.why_not_payable(invoice) is null then
      perform private.set_invoice_processing(invoice.id, p_payment_intent_id);
    end if;
    return p_status;
  end if;
  update public.invoices set checkout_session_id = null, checkout_expires_at = null
    where id = invoice.id and checkout_session_id = p_intent_id;
  if p_status = 'succeeded' and is_owed then
    perform private.settle_invoice(invoice.id, p_payment_intent_id, p_fee_cents / 100.0);
    perform private.queue_receipt(invoice,
      has_taken_days => payment.status = 'settling' and not private.is_just_asked(payment.created_at));
  elsif payment.via = 'charge' and payment.status = 'open' and p_status = 'canceled' then
    perform private.end_invoice_processing(invoice.id, 'sent');
    perform private.send_uncharged(invoice.id);
  elsif payment.via = 'charge' or payment.status = 'settling' then
    perform private.end_invoice_processing(invoice.id, 'failed');
  end if;
  return p_status;
end $$;

/**
 * The payments to check at the processor: charges without an answer, outdated pages and sheets, and bank
 * debits whose event may have been lost. Bank debits come last, as they take days.
 */
create function card_payments_to_check() returns setof card_payments
  language sql stable set search_path = '' as $$
  select p.* from public.card_payments p
  join public.invoices i on i.id = p.invoice_id
  join public.profiles business on business.id = p.user_id
  where (
      p.status = 'open' and case p.via
        when 'charge' then p.created_at < now() - interval '1 minute'
        -- When the owner switches off online payments, open pay pages are closed in Australia. Elsewhere,
        -- clients who have the page open can still pay.
        else i.checkout_expires_at < now() or business.online_payments_disabled and business.country = 'AU'
          or private.why_not_payable(i) is not null or i.total_amount * 100 is distinct from p.amount_cents end
      or p.status = 'open' and p.via = 'sheet' and p.updated_at < now() - interval '30 minutes'
      or p.status = 'open' and business.card_payments_disabled and (p.via = 'sheet' or 'card' = any (p.page_methods))
      or p.status = 'settling' and private.is_turn(p.created_at, p.updated_at, interval '1 hour', interval '6 hours'))
    and private.may_try('card_payment', p.id)
  order by p.status = 'settling', p.updated_at
$$;

select cron.schedule('check-card-payments', '* * * * *', $$
  select private.call_function('check-card-payments') where exists (select from public.card_payments_to_check())
$$);

/** Closes the open pay page or sheet of a changed invoice at once: the client may be looking at it. */
create function private.close_outdated_payment() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if private.has_running_payment(new.id) then
    -- Forget earlier failures: there is a new reason to check.
    delete from public.setbacks
      where kind = 'card_payment' and subject in (select id from public.card_payments where invoice_id = new.id);
    perform private.call_function('check-card-payments');
  end if;
  return null;
end $$;
create trigger invoices_outdated_payment after update of total_amount, status on invoices
  for each row when (new.total_amount is distinct from old.total_amount or new.status = 'void' and old.status <> 'void')
  execute function private.close_outdated_payment();

revoke execute on function free_referral_credits, mark_invoice_paid, begin_card_payment, record_card_payment, card_payments_to_check
  from public, anon, authenticated;
grant execute on function free_referral_credits, mark_invoice_paid, begin_card_payment, record_card_payment, card_payments_to_check
  to service_role;
