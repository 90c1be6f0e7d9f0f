-- Payments that are found in an uploaded statement. The file itself isn't kept.

-- What was suggested for one deposit, to check the member's answer
create table statement_proposals (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  member_id uuid not null,
  credit json not null,
  candidates json not null,
  -- Lines of the bank feed that look like this deposit, but had already paid an invoice: they are other
  -- deposits.
  settled_lines uuid[] not null default '{}',
  expires_at timestamptz not null
);
create index on statement_proposals (user_id);
create index on statement_proposals (expires_at);
select private.protect('statement_proposals');

-- Deposits that were already recorded. They are left out if the same statement is uploaded again.
create table statement_credits (
  user_id uuid not null references profiles on delete cascade deferrable,
  fingerprint text not null,
  mode text not null check (mode in ('exact', 'full', 'discount', 'job', 'income')),
  amount_cents bigint not null,
  credited_on date not null,
  invoice_ids uuid[] not null default '{}',
  job_id uuid,
  client_id uuid,
  -- The deposit is known from a remittance advice. The bank may show it later.
  is_advised boolean not null default false,
  -- What was added or changed when the deposit was recorded, such as an expense for the bank's fee. If the
  -- invoice or visit that the deposit paid is reopened, these changes are undone.
  undo_state json,
  is_reopened boolean not null default false,
  primary key (user_id, fingerprint),
  constraint statement_credits_job_id_fkey
    foreign key (job_id, user_id) references jobs (id, user_id) deferrable,
  constraint statement_credits_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable
);
create index on statement_credits (job_id);
create index on statement_credits (client_id);
select private.protect('statement_credits');

-- What was chosen for a payment that was too small, to suggest it when the payer does the same again
create table statement_answers (
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  alias text not null,
  received_cents bigint not null,
  invoice_cents bigint not null,
  choice text not null check (choice in ('full', 'discount')),
  primary key (user_id, client_id, alias, received_cents, invoice_cents),
  constraint statement_answers_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable
);
create index on statement_answers (client_id);
select private.protect('statement_answers');

-- Suggestions that a member has refused
create table statement_refusals (
  user_id uuid not null references profiles on delete cascade deferrable,
  fingerprint text not null,
  candidate_key text not null,
  primary key (user_id, fingerprint, candidate_key)
);
select private.protect('statement_refusals');

/**
 * Records a deposit at noon of its day. Returns false if it was recorded before. Throws if the bank feed may
 * have paid an invoice with the same deposit. `p_credit` is its new row of `statement_credits`, and
 * `p_payments` are the invoices that it pays, as for `private.receive_deposit`. `p_match` has
 *   visit_cents: the visit's price
 *   income: a draft for `private.add_drafts`
 *   payer_key: the name by which to remember the payer
 *   invoice_cents: the amount of an invoice that was paid short
 *   fee_description: the text for the bank's fee, if that explains the difference
 *   other_lines: the lines of the bank feed that are other deposits
 *   is_by_hand: the invoice or visit is already marked as paid, and only its `paid_at` changes
 */
create function record_statement_credit(p_credit json, p_payments json, p_match json, p_zone text) returns boolean
  language plpgsql set search_path = '' as $$
declare
  credit public.statement_credits :=
    json_populate_record(json_populate_record(null::public.statement_credits, '{"is_reopened": false}'), p_credit);
  at timestamptz := (credit.credited_on + time '12:00') at time zone p_zone;
  learned text;
  expense uuid;
begin
  -- The bank feed and other phones that know of the same deposit wait here.
  perform pg_advisory_xact_lock(hashtextextended('bank lines of ' || credit.user_id, 0));
  delete from public.statement_credits
    where user_id = credit.user_id and fingerprint = credit.fingerprint and is_reopened;
  insert into public.statement_credits select credit.* on conflict do nothing;
  if not found then
    return false;
  end if;
  if exists (
    select from public.bank_feed_transactions line
    where user_id = credit.user_id and private.is_settled(line) and amount_cents = credit.amount_cents
      and posted_on between credit.credited_on - 3 and credit.credited_on + 3
      and id::text not in (select json_array_elements_text(p_match -> 'other_lines'))
  ) then
    raise exception 'reconcile_credit_used';
  end if;
  if p_match ->> 'is_by_hand' = 'true' then
    update public.invoices set paid_at = at
      where user_id = credit.user_id and id = any (credit.invoice_ids) and status = 'paid';
    if not found and credit.job_id is null then
      raise exception 'reconcile_invoice_changed';
    end if;
    update public.jobs set paid_at = at
      where user_id = credit.user_id and id = credit.job_id and payment_status = 'paid';
    if not found and credit.job_id is not null then
      raise exception 'reconcile_job_changed';
    end if;
    return true;
  end if;

  perform private.receive_deposit(credit.user_id, p_payments, at);
  if credit.mode = 'full' then
    expense := private.add_bank_fee(credit.user_id, credit.amount_cents,
      coalesce(p_match ->> 'invoice_cents', p_match ->> 'visit_cents')::bigint - credit.amount_cents,
      credit.credited_on, p_match ->> 'fee_description');
  end if;
  if credit.job_id is not null then
    update public.jobs job
      set payment_status = 'paid', paid_at = at,
        price = case credit.mode when 'discount' then credit.amount_cents / 100.0 else price end
      where id = credit.job_id and user_id = credit.user_id and client_id = credit.client_id
        and price * 100 = (p_match ->> 'visit_cents')::bigint and stripe_payment_intent_id is null
        and invoice_id is null and private.is_billable(job);
    if not found then
      raise exception 'reconcile_job_changed';
    end if;
  elsif credit.mode = 'income' then
    perform private.add_drafts(json_build_array(p_match -> 'income'));
    perform public.mark_invoice_paid((p_match -> 'income' ->> 'id')::uuid, at);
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
    set undo_state = json_build_object('learned', learned, 'alias', p_match ->> 'payer_key', 'expense_id', expense,
      'visit', case credit.mode when 'discount' then
        json_build_object('price', (p_match ->> 'visit_cents')::bigint / 100.0) else '{}' end)
    where user_id = credit.user_id and fingerprint = credit.fingerprint;
  return true;
end $$;

/**
 * When an invoice or a visit that a deposit paid is reopened by hand, this undoes the bank's fee, the visit's
 * discount and what was learned about the payer. Once the deposit pays none of its invoices any more, it can
 * pay something else.
 */
create function private.reopen_statement_payment() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  credit public.statement_credits;
begin
  update public.statement_credits
    set is_reopened = cardinality(invoice_ids) < 2,
      invoice_ids = case when cardinality(invoice_ids) < 2 then invoice_ids else array_remove(invoice_ids, new.id) end
    where user_id = new.user_id and (invoice_ids @> array[new.id] or job_id = new.id) and not is_reopened
    returning * into credit;
  if found then
    delete from public.expenses where id = (credit.undo_state ->> 'expense_id')::uuid and user_id = credit.user_id;
    delete from public.bank_payers
      where user_id = credit.user_id and client_id = credit.client_id
        and payer_key = credit.undo_state ->> 'learned';
    delete from public.statement_answers
      where user_id = credit.user_id and client_id = credit.client_id and alias = credit.undo_state ->> 'alias'
        and received_cents = credit.amount_cents;
    new := json_populate_record(new, credit.undo_state -> 'visit');
  end if;
  return new;
end $$;
create trigger invoices_statement_payment before update of status on invoices
  for each row when (private.is_reopened(old.status, new.status))
  execute function private.reopen_statement_payment();
create trigger jobs_reopened before update of payment_status on jobs
  for each row when (old.payment_status = 'paid' and new.payment_status <> 'paid')
  execute function private.reopen_statement_payment();

/**
 * Payments that were booked by hand, and that no deposit explains yet. They are for invoices, or for visits
 * without an invoice. A remittance advice is no deposit, so its payments are included. If a deposit paid only
 * a part of a visit, the missing part is included too, with `billed_on` null.
 */
create function hand_payments(p_user_id uuid, p_since date)
  returns table (id uuid, client_id uuid, paid_at timestamptz, total_amount numeric, before_payment json,
    is_visit boolean, invoice_number integer, billed_on date)
  language sql stable set search_path = '' as $$
  with explained as (
    select unnest(line.invoice_ids) as id from public.bank_feed_transactions line
      where user_id = p_user_id and private.is_settled(line) and match_reason <> 'reversed'
    union all
    select unnest(credit.invoice_ids || credit.job_id) from public.statement_credits credit
      where user_id = p_user_id and not is_advised and not is_reopened
  ), booked as (
    select i.id, i.client_id, i.paid_at, i.total_amount, i.before_payment, false, i.invoice_number,
        least(issue_date, service_date, created_at::date)
      from public.invoices i
      where user_id = p_user_id and type = 'invoice' and status = 'paid' and i.paid_at >= p_since
        and (stripe_payment_intent_id is null or stripe_fee = 0)
    union all
    select j.id, j.client_id, j.paid_at, price, null, true, null, scheduled_date from public.jobs j
      where user_id = p_user_id and payment_status = 'paid' and j.paid_at >= p_since
        and invoice_id is null and stripe_payment_intent_id is null and not archived
  )
  select * from booked where not exists (select from explained where explained.id = booked.id)
  union all
  select j.id, j.client_id, j.paid_at, j.price - credit.amount_cents / 100.0, null, true, null, null
    from public.statement_credits credit join public.jobs j on j.id = credit.job_id
    where credit.user_id = p_user_id and mode = 'full' and not is_reopened and undo_state ->> 'expense_id' is null
      and j.paid_at >= p_since and not archived
$$;

-- Proposals hold lines of a statement, which isn't to be kept.
select cron.schedule('forget-statement-proposals', '29 * * * *', $$
  delete from public.statement_proposals where expires_at < now()
$$);

revoke execute on function record_statement_credit, hand_payments from public, anon, authenticated;
grant execute on function record_statement_credit, hand_payments to service_role;
