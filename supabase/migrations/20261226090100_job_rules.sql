-- The rules for visits: some for all writes, some only for those of members.

/** Refuses what members may not change. Unchanged values pass, so that phones can send whole rows. */
create function private.guard_job() returns trigger
  language plpgsql set search_path = '' as $$
declare
  crew_columns text[] := '{status, started_at, completed_at, skip_reason, notes, service_type, duration_minutes,
    sort_order, edited_by, edit_reason, edited_at}';
begin
  if current_user not in ('anon', 'authenticated') then
    return new;
  end if;
  -- Check both businesses: somebody may own one and be crew in another.
  if tg_op = 'UPDATE' and (array[old.user_id, new.user_id] <@ array(select private.staff_of())) is not true
    and ((auth.uid() in (old.assigned_to, old.helper_id)) is not true
      or to_jsonb(new) - crew_columns <> to_jsonb(old) - crew_columns) then
    raise exception 'crew_job_change_not_allowed';
  end if;
  if new.payment_status = any (private.paid_states())
      and new.payment_status is distinct from old.payment_status
    or new.paid_at is not null and new.paid_at is distinct from old.paid_at then
    raise exception 'job_payment_status_server_only';
  end if;
  -- Another phone may have marked the invoice paid since this one loaded the visit. To undo the payment,
  -- members reopen the invoice, and the visit follows.
  if old.payment_status = 'paid' and new.payment_status <> 'paid'
    and exists (select from public.invoices where id = new.invoice_id and status = 'paid') then
    raise exception 'job_invoice_paid';
  end if;
  if (new.stripe_payment_intent_id, new.stripe_fee)
    is distinct from (old.stripe_payment_intent_id, old.stripe_fee) then
    raise exception 'job_stripe_columns_server_only';
  end if;
  return new;
end $$;
create trigger jobs_guard before insert or update on jobs for each row execute function private.guard_job();

create function private.is_newly_set(new anyelement, old anyelement) returns boolean
  language sql immutable set search_path = '' as $$
  select new is not null and new is distinct from old
$$;

/**
 * Refuses links to records of another business. Unlike the error of a foreign key, this one tells the app
 * what is wrong. Only new links are checked, here and in `check_job_quotes`: a visit can still be changed
 * after its quote became void.
 *
 * Also skips an update that links a visit to a void invoice. The app sends one if somebody voids the invoice
 * while it is being saved. If the client already had that invoice, the visit would never be invoiced again.
 * Nothing of the update is kept, as the visit's new lines may bill work that is to be invoiced by itself now.
 */
create function private.check_job_links() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if private.is_newly_set(new.client_id, old.client_id)
    and not exists (select from public.clients where id = new.client_id and user_id = new.user_id) then
    raise exception 'client does not belong to this business';
  end if;
  if private.is_newly_set(new.property_id, old.property_id)
    and not exists (select from public.client_properties
      where id = new.property_id and user_id = new.user_id and client_id = new.client_id) then
    raise exception 'Property mismatch';
  end if;
  if private.is_newly_set(new.invoice_id, old.invoice_id)
      and not exists (select from public.invoices where id = new.invoice_id and user_id = new.user_id)
    or private.is_newly_set(new.bill_to_invoice_id, old.bill_to_invoice_id)
      and not exists (select from public.invoices
        where id = new.bill_to_invoice_id and user_id = new.user_id) then
    raise exception 'job_invoice_business_mismatch';
  end if;
  if tg_op = 'UPDATE' and private.is_newly_set(new.invoice_id, old.invoice_id)
    and exists (select from public.invoices where id = new.invoice_id and status = 'void') then
    return null;
  end if;
  return new;
end $$;
create trigger jobs_links before insert or update on jobs
  for each row execute function private.check_job_links();

/** A quote can have one booking, after it was accepted. A visit to look at the site is booked before that. */
create function private.check_job_quotes() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if private.is_newly_set(new.origin_quote_id, old.origin_quote_id) then
    -- Lock the quote: if two phones book it at once, the second finds the booking of the first.
    perform from public.invoices
      where id = new.origin_quote_id and user_id = new.user_id
        and type = 'quote' and status = 'sent' and accepted_at is not null
      for no key update;
    if not found then
      raise exception 'quote_booking_invalid';
    end if;
    -- A quote whose single job was skipped can be booked again. Unlink the skipped job from the quote: if
    -- somebody undid the skip later, the quote would have two jobs.
    update public.jobs set origin_quote_id = null
      where origin_quote_id = new.origin_quote_id and id <> new.id and frequency is null and invoice_id is null
        and status in ('skipped', 'washed_out') and payment_status in ('unpaid', 'failed');
    if exists (select from public.jobs
        where origin_quote_id = new.origin_quote_id and id <> new.id and not archived) then
      raise exception 'quote_already_booked';
    end if;
  end if;

  if new.quote_visit_id is null then
    return new;
  end if;
  if private.is_newly_set(new.quote_visit_id, old.quote_visit_id)
    and not exists (select from public.invoices
      where id = new.quote_visit_id and user_id = new.user_id
        and type = 'quote' and status in ('draft', 'sent') and accepted_at is null) then
    raise exception 'site_visit_quote_invalid';
  end if;
  if new.origin_quote_id is not null then
    raise exception 'site_visit_not_a_booking';
  end if;
  if num_nonnulls(new.frequency, new.recurrence_source_id, new.seasonal_plan_id) > 0 then
    raise exception 'site_visit_one_off';
  end if;
  if new.price <> 0 or num_nonnulls(new.invoice_id, new.bill_to_invoice_id) > 0 then
    raise exception 'site_visit_not_billable';
  end if;
  return new;
end $$;
create trigger jobs_quotes before insert or update on jobs
  for each row execute function private.check_job_quotes();

create function private.default_helper(business uuid) returns uuid
  language sql stable set search_path = '' as $$
  select m.user_id
  from public.profiles p
  join public.business_members m on m.business_id = p.id and m.user_id = p.default_helper_id and m.is_active
  where p.id = business and m.user_id <> business
$$;

create function private.is_active_member(person uuid, business uuid) returns boolean
  language sql stable set search_path = '' as $$
  select exists (select from public.business_members where business_id = business and user_id = person and is_active)
$$;

create function private.unless_switched_off(person uuid, business uuid) returns uuid
  language sql stable strict set search_path = '' as $$
  select person where not exists (
    select from public.business_members where business_id = business and user_id = person and not is_active)
$$;

/**
 * The taxes on a client's work, by the rule of `taxesOf` in `_shared/invoices/financials.ts`. Both rates are
 * fractions of the price before tax. `chosen_free` says whether this work is tax-free, if that was chosen for
 * it alone. Otherwise it is null.
 */
create function private.taxes_of(business_id uuid, client_id uuid, chosen_free boolean, out rate numeric,
    out second_rate numeric, out second_label text, out gst_free boolean)
  language sql stable set search_path = '' as $$
  select
    case when not is_taxed then 0 when percent > 0 then percent
      else case business.country when 'AU' then 10 when 'NZ' then 15 when 'GB' then 20 when 'CA' then 5 else 0 end
    end / 100.0,
    case when is_taxed and business.secondary_tax_label <> '' then greatest(business.secondary_tax_rate, 0) else 0
    end / 100.0,
    nullif(business.secondary_tax_label, ''), is_free
  from public.profiles business
  left join public.clients client on client.id = taxes_of.client_id
  cross join coalesce(client.custom_tax_rate, business.custom_tax_rate) percent
  cross join coalesce(coalesce(chosen_free, client.gst_free) and business.country in ('AU', 'NZ'), false) is_free
  cross join lateral (select business.is_gst_registered and not is_free) taxed (is_taxed)
  where business.id = taxes_of.business_id
$$;

create function private.tidy_job() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  is_skipped boolean := old.status = 'pending' and new.status in ('skipped', 'washed_out');
begin
  -- Only the owner's own visits get the default helper. Later visits of a series keep that of the series.
  if tg_op = 'INSERT' and new.status = 'pending' and new.helper_id is null and new.recurrence_source_id is null
    and coalesce(new.assigned_to, new.user_id) = new.user_id then
    new.helper_id := private.default_helper(new.user_id);
  end if;
  if new.helper_id = new.assigned_to then
    new.helper_id := null;
  end if;
  -- All visits of a series keep the tax choice of its quote, also those that a phone adds.
  if tg_op = 'INSERT' then
    new.quoted_gst_free := coalesce(new.quoted_gst_free,
      (select chosen_gst_free from public.invoices where id = new.origin_quote_id),
      (select quoted_gst_free from public.jobs where id = new.recurrence_source_id and user_id = new.user_id));
  end if;
  -- A visit that is moved, reassigned or no longer skipped may name a member who was switched off. Then
  -- unassign it, or it would be in nobody's run.
  if new.status = 'pending' and (old.status = 'skipped' or (new.scheduled_date, new.assigned_to, new.helper_id)
      is distinct from (old.scheduled_date, old.assigned_to, old.helper_id)) then
    new.assigned_to := private.unless_switched_off(new.assigned_to, new.user_id);
    new.helper_id := private.unless_switched_off(new.helper_id, new.user_id);
  end if;
  -- Remove the times if somebody else leads the visit now, or if it was stopped and moved to a later day.
  -- Otherwise they would count for the wrong person or day, and the new lead's phone would continue a running
  -- timer. If the helper takes over, the times stay, as the helper was there.
  if new.status = 'pending' and new.started_at = old.started_at
    and new.completed_at is not distinct from old.completed_at
    and ((coalesce(new.assigned_to, new.user_id) in (coalesce(old.assigned_to, old.user_id), old.helper_id)) is not true
      or new.completed_at is not null and new.scheduled_date <> old.scheduled_date
        and new.scheduled_date > (new.started_at at time zone private.zone_of(new.user_id))::date)
  then
    new.started_at := null;
    new.completed_at := null;
  end if;
  -- If a prepaid visit is skipped, make it "unpaid". `return_prepaid_visit` then gives it back to the client,
  -- for another day.
  if is_skipped and new.payment_status = 'prepaid' and new.seasonal_plan_id is null then
    new.payment_status := 'unpaid';
  end if;
  if new.status <> 'completed' then
    new.done_at := null;
  elsif old.status is distinct from 'completed' then
    new.done_at := case when new.completed_at > now() then now() else new.completed_at end;
  else
    new.done_at := old.done_at;
  end if;
  -- When a visit is skipped or deleted, an open invoice for it alone becomes void. If the client had the
  -- invoice, `has_voided_invoice` says so until the visit's state changes again.
  new.has_voided_invoice := coalesce(old.has_voided_invoice, false)
    and (new.status, new.archived) is not distinct from (old.status, old.archived);
  if (is_skipped or new.archived and not old.archived) and private.invoice_to_void(new) is not null then
    new.has_voided_invoice := (
      select type = 'invoice' and not private.is_unsent_draft(invoice) from public.invoices invoice
      where id = new.invoice_id);
    new.invoice_id := null;
    new.drafted_work := null;
    new.payment_status := 'unpaid';
  end if;
  -- The client hasn't been told the new day. If a notice is still waiting, it will name the new day.
  if new.scheduled_date <> old.scheduled_date and new.confirmation_sent_at = old.confirmation_sent_at then
    new.confirmation_sent_at := null;
    new.email_status := case when new.email_status = 'scheduled' then 'scheduled' end;
    new.resend_message_id := null;
  end if;
  -- Store today's taxes with work that is paid without an invoice, once the owner has set up taxes.
  if new.payment_status is distinct from old.payment_status then
    new.paid_taxes := (
      select to_json(taxes) from public.profiles, private.taxes_of(id, new.client_id, new.quoted_gst_free) taxes
      where id = new.user_id and invoice_setup_complete and new.payment_status = 'paid' and new.invoice_id is null);
  end if;
  -- The day on which the visit is due by the rhythm of its series. It stays the same when the visit is moved
  -- to another day or deleted, even if the deletion has cleared the frequency.
  new.recurrence_anchor_date := case
    when new.frequency is not null then coalesce(new.recurrence_anchor_date, new.scheduled_date)
    when new.archived then new.recurrence_anchor_date
  end;
  return new;
end $$;
create trigger jobs_tidy before insert or update on jobs for each row execute function private.tidy_job();

/** Takes the card fee choice and the address from the stored client, as the phone's copy may be old. */
create function private.take_from_client() returns trigger
  language plpgsql set search_path = '' as $$
declare
  client public.clients;
begin
  select * into client from public.clients where id = new.client_id;
  if found then
    new.pass_fees_to_client := client.pass_fees;
  end if;
  if client.address_text <> '' then
    new.location_address := client.address_text;
    new.lat := client.lat;
    new.lng := client.lng;
  end if;
  return new;
end $$;
create trigger jobs_client before insert on jobs
  for each row when (current_user = 'authenticated' and new.property_id is null)
  execute function private.take_from_client();

create function private.note_work_day() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  new.worked_on := least(new.scheduled_date,
    case when new.status = 'completed' then (new.completed_at at time zone private.zone_of(new.user_id))::date end);
  return new;
end $$;
-- The name makes this trigger run last, after others have removed invalid times.
create trigger jobs_work_day before insert or update on jobs
  for each row execute function private.note_work_day();

/**
 * Voids the invoice of a visit that was deleted or skipped. `tidy_job` has already removed the visit's link
 * to the invoice. If that happened here, after the update, the phone would get the visit back with the old
 * link.
 */
create function private.void_invoice_left() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  update public.invoices set status = 'void' where id = old.invoice_id and status <> 'void';
  return null;
end $$;
create trigger jobs_invoice_left after update of status, archived on jobs
  for each row when (
    old.invoice_id is not null and new.invoice_id is null and (new.archived or new.status in ('skipped', 'washed_out'))
  )
  execute function private.void_invoice_left();

/** Corrects the day of the work on an invoice, if an invoiced visit is moved or done earlier. */
create function private.move_service_date() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  update public.invoices set service_date = new.worked_on where id = new.invoice_id and service_date = old.worked_on;
  return null;
end $$;
create trigger jobs_service_date after update on jobs
  for each row when (old.status = 'pending' and new.invoice_id = old.invoice_id and new.worked_on <> old.worked_on)
  execute function private.move_service_date();

/**
 * Clients have a setting for who pays the card fee, and some visits have their own copy of it. When the
 * setting changes, this updates the copies in the client's open visits. Visits without a copy follow the
 * client anyway.
 */
create function private.pass_on_fee_choice() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  update public.jobs set pass_fees_to_client = new.pass_fees
    where client_id = new.id and status = 'pending' and invoice_id is null and pass_fees_to_client is not null;
  return null;
end $$;
create trigger clients_fee_choice after update of pass_fees on clients
  for each row when (new.pass_fees is distinct from old.pass_fees) execute function private.pass_on_fee_choice();
