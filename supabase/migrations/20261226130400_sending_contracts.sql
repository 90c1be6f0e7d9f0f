-- How a contract is sent, signed and ended. `contract-actions` and `contract-page` change the contract;
-- triggers keep its history, follow its e-mails and, if its client cancels, end its billing.

/**
 * Sets the columns in `p_changes` if the contract still has `p_version`, and returns whether it had. Also
 * queues `p_mail` {id, fingerprint, recipient, subject, body}, which the caller sends at once. If the caller
 * breaks off before that, the minute job sends the mail.
 */
create function change_contract(p_contract_id uuid, p_version timestamptz, p_changes json, p_mail json) returns boolean
  language plpgsql set search_path = '' as $$
declare
  columns text := (select string_agg(quote_ident(name), ', ') from json_object_keys(p_changes) name);
  changed integer;
begin
  execute format(
    'update public.contracts set (%1$s) = (select %1$s from json_populate_record(null::public.contracts, $1))
      where id = $2 and updated_at = $3', columns)
    using p_changes, p_contract_id, p_version;
  get diagnostics changed = row_count;
  if changed = 0 then
    return false;
  end if;
  if p_mail is not null or p_changes ->> 'status' in ('signed', 'cancelled') then
    -- Delete an invitation that still waits for the mail service, as it is outdated now.
    delete from public.email_queue
      where contract_id = p_contract_id and fingerprint = 'invite' and status = 'pending' and tried_at is null;
  end if;
  if p_mail is not null then
    insert into public.email_queue
        (id, merchant_id, client_id, contract_id, kind, fingerprint, recipient, subject, body, tried_at)
      select mail.id, contract.user_id, contract.client_id, contract.id, 'contract', mail.fingerprint, mail.recipient,
        mail.subject, mail.body, now()
      from json_populate_record(null::public.email_queue, p_mail) mail, public.contracts contract
      where contract.id = p_contract_id;
  end if;
  return true;
end $$;

create function private.note_contract_change() returns trigger
  language plpgsql set search_path = '' as $$
begin
  insert into public.contract_events (contract_id, kind, channel)
    select new.id, kind, channel
    from (values
      ('frozen', null, old.frozen_at is null and new.frozen_at is not null),
      ('send_requested', new.sent_via, new.send_count > old.send_count),
      ('viewed', null, old.viewed_at is null and new.viewed_at is not null),
      ('linked_plan', null, old.status <> 'draft' and new.seasonal_plan_id is distinct from old.seasonal_plan_id),
      ('signed', null, old.status = 'sent' and new.status = 'signed'),
      ('withdrawn', null, old.status = 'sent' and new.status = 'cancelled'),
      ('ended', null, old.status = 'signed' and new.cancelled_by = 'operator'),
      ('client_cancelled', null, old.cancelled_by is distinct from 'client' and new.cancelled_by = 'client')
    ) event (kind, channel, has_happened)
    where has_happened;
  return null;
end $$;
create trigger contracts_history after update on contracts
  for each row when (new.status <> 'draft') execute function private.note_contract_change();

/**
 * A client who cancels in time owes nothing more: neither the season nor their saved card is charged again,
 * and open bills become void. The owner is told, and has to refund what was paid.
 */
create function private.stop_billing_for_contract() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  season public.seasonal_plans;
begin
  perform private.lock_series(new.user_id);
  select * into season from public.seasonal_plans where id = private.season_of(new) and client_id = new.client_id;
  -- Void the season's bills. Also void the invoices for single visits: if the business ended the season
  -- before its first bill, the finished visits became single visits, which are invoiced one by one.
  update public.invoices set status = 'void' where id in (
    select id from public.invoices
    where client_id = new.client_id and type = 'invoice' and status = any (private.open_invoice_statuses())
      and processing_at is null
      and (seasonal_plan_id = season.id or id in (select invoice_id from private.visits_from(season.root_job_id)))
    order by id for no key update);
  update public.payment_authorities set is_paused = true, paused_by = 'client'
    where merchant_id = new.user_id and client_id = new.client_id;
  perform private.end_season(season.id, is_work_owed => false) where season.billing_status <> 'cancelled';
  -- The client doesn't owe these single visits either. Put them back into the season, where they can't be
  -- invoiced. Visits that were paid stay as they are: the owner has to refund them.
  update public.jobs visit
    set seasonal_plan_id = season.id,
      payment_status = case visit.payment_status when 'unpaid' then 'prepaid' else visit.payment_status end
    from private.visits_from(season.root_job_id) single
    where visit.id = single.id and visit.seasonal_plan_id is null and visit.status = 'completed' and not visit.archived
      and visit.payment_status = any (private.owed_states());
  insert into public.notices (user_id, kind, about, facts, mail_due_at)
    select new.user_id, 'contract', new.id,
      json_build_object('clientId', id, 'client', name, 'state', coalesce(new.terms -> 'client' ->> 'state', state)), now()
    from public.clients where id = new.client_id;
  perform private.call_function('send-notices');
  return null;
end $$;
create trigger contracts_stop_billing after update of cancelled_by on contracts
  for each row when (new.cancelled_by = 'client' and old.cancelled_by is distinct from 'client')
  execute function private.stop_billing_for_contract();

/** Voids a bill whose payment was under way when the client cancelled the contract, and has failed since. */
create function private.void_bill_of_cancelled_contract() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.contracts contract
      where client_id = new.client_id and cancelled_by = 'client'
        and private.season_of(contract) = new.seasonal_plan_id) then
    new.status := 'void';
  end if;
  return new;
end $$;
create trigger invoices_bill_called_off before update of status on invoices
  for each row when (old.status = 'processing' and new.status = 'failed' and new.seasonal_plan_id is not null)
  execute function private.void_bill_of_cancelled_contract();

create function private.note_contract_mail() returns trigger
  language plpgsql set search_path = '' as $$
begin
  insert into public.contract_events (contract_id, kind, channel, detail)
    values (new.contract_id, case new.status when 'sent' then 'notification_sent' else 'notification_failed' end,
      'email', json_build_object('purpose', new.fingerprint));
  -- The invitation bounced. Unless the client got the link in another way, the contract wasn't sent.
  if new.fingerprint = 'invite' and old.status <> 'pending' then
    update public.contracts set sent_at = null
      where id = new.contract_id
        and not exists (
          select from public.email_queue
          where contract_id = new.contract_id and fingerprint = 'invite' and status <> 'pending'
            and status <> all (private.undelivered_invoice_email_statuses()))
        and not exists (
          select from public.contract_events
          where contract_id = new.contract_id
            and detail ->> 'purpose' = 'invite' and detail ->> 'outcome' in ('confirmed', 'shared'));
  end if;
  return null;
end $$;
create trigger email_queue_contract_history after update of status on email_queue
  for each row when (
    new.contract_id is not null and new.status <> old.status
    and (old.status = 'pending' or new.status = any (private.undelivered_invoice_email_statuses()))
  )
  execute function private.note_contract_mail();

/**
 * Marks the contract as sent: its invitation went by e-mail, or a member says that they texted or shared it.
 */
create function private.note_contract_delivery() returns trigger
  language plpgsql set search_path = '' as $$
begin
  update public.contracts set sent_at = now() where id = new.contract_id and sent_at is null;
  return null;
end $$;
create trigger contract_events_delivery after insert on contract_events
  for each row when (
    new.detail ->> 'purpose' = 'invite'
    and (new.kind = 'notification_sent' or new.detail ->> 'outcome' in ('confirmed', 'shared'))
  )
  execute function private.note_contract_delivery();

revoke execute on function change_contract from public, anon, authenticated;
grant execute on function change_contract to service_role;
