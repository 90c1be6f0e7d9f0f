-- How deposits that were found in a statement pay invoices and visits, or become income

/**
 * Records a deposit at noon of its day, and answers whether it did so: each counts once. `p_credit` is its new row of
 * `statement_credits`, and `p_payments` are the invoices that it pays, as `private.receive_deposit` takes them. `p_match`
 * is {visit_cents, income, payer_key, invoice_cents}: the visit's price, a draft for `private.add_drafts`, under what to
 * remember the payer, and what an invoice asked for that was paid short.
 */
create function record_statement_credit(p_credit json, p_payments json, p_match json, p_zone text) returns boolean
  language plpgsql set search_path = '' as $$
declare
  credit public.statement_credits :=
    json_populate_record(json_populate_record(null::public.statement_credits, '{"is_reopened": false}'), p_credit);
  at timestamptz := (credit.credited_on + time '12:00') at time zone p_zone;
  before json;
  learned text;
begin
  -- Another phone that records the same deposit waits here.
  insert into public.statement_credits select credit.* on conflict do nothing;
  if not found then
    return false;
  end if;

  before := private.receive_deposit(credit.user_id, p_payments, at);
  if credit.job_id is not null then
    update public.jobs job
      set payment_status = 'paid', paid_at = at,
        price = case credit.mode when 'discount' then credit.amount_cents / 100.0 else price end
      where id = credit.job_id and user_id = credit.user_id and client_id = credit.client_id
        and price * 100 = (p_match ->> 'visit_cents')::bigint and stripe_payment_intent_id is null
        and private.is_billable(job);
    if not found then
      raise exception 'reconcile_job_changed';
    end if;
  elsif credit.mode = 'income' then
    perform private.add_drafts(json_build_array(p_match -> 'income'));
    perform private.mark_invoice_paid((p_match -> 'income' ->> 'id')::uuid, at);
  end if;

  if credit.client_id is not null and p_match ->> 'payer_key' is not null then
    insert into public.bank_payers as known (user_id, client_id, payer_key)
      values (credit.user_id, credit.client_id, p_match ->> 'payer_key')
      on conflict (user_id, client_id, payer_key) do update set provisional = false where known.provisional
      returning payer_key into learned;
    if p_match ->> 'invoice_cents' is not null then
      insert into public.statement_answers (user_id, client_id, alias, received_cents, invoice_cents, choice)
        values (credit.user_id, credit.client_id, p_match ->> 'payer_key', credit.amount_cents,
          (p_match ->> 'invoice_cents')::bigint, credit.mode)
        on conflict (user_id, client_id, alias, received_cents, invoice_cents) do update set choice = excluded.choice;
    end if;
  end if;
  update public.statement_credits
    set undo_state = json_build_object('invoices', before, 'learned', learned, 'alias', p_match ->> 'payer_key')
    where user_id = credit.user_id and fingerprint = credit.fingerprint;
  return true;
end $$;

/** An invoice that a deposit paid is reopened by hand: what that payment changed or taught was a mistake. */
create function private.reopen_statement_payment() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  credit public.statement_credits;
begin
  update public.statement_credits set is_reopened = true
    where user_id = new.user_id and invoice_ids @> array[new.id] and not is_reopened
    returning * into credit;
  if found then
    delete from public.bank_payers
      where user_id = credit.user_id and client_id = credit.client_id
        and payer_key = credit.undo_state ->> 'learned';
    delete from public.statement_answers
      where user_id = credit.user_id and client_id = credit.client_id and alias = credit.undo_state ->> 'alias'
        and received_cents = credit.amount_cents;
    new := private.without_difference(new, credit.undo_state -> 'invoices');
  end if;
  return new;
end $$;
create trigger invoices_statement_payment before update of status on invoices
  for each row when (old.status = 'paid' and new.status in ('draft', 'sent', 'void', 'failed'))
  execute function private.reopen_statement_payment();

-- They hold lines of a statement of which nothing else is kept.
select cron.schedule('forget-statement-proposals', '0 * * * *', $$
  delete from public.statement_proposals where expires_at < now()
$$);

revoke execute on function record_statement_credit from public, anon, authenticated;
grant execute on function record_statement_credit to service_role;
