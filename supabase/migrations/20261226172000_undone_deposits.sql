/**
 * As before, but an invoice that still waits to be sent was a "draft": once it is paid it doesn't go any more, so who takes
 * the payment back finds it among those to send.
 */
create or replace function private.receive_deposit(business uuid, payments json, at timestamptz) returns json
  language plpgsql set search_path = '' as $$
declare
  payment record;
  invoice public.invoices;
  obstacle text;
  before json[] := '{}';
begin
  for payment in
    select * from json_to_recordset(payments) as p (id uuid, version timestamptz, changes json, received_cents bigint)
    order by id
  loop
    select * into invoice from public.invoices where id = payment.id and user_id = business for no key update;
    if not found or invoice.updated_at <> payment.version then
      raise exception 'reconcile_invoice_changed';
    end if;
    if invoice.status = 'sent' and invoice.last_sent_at is null
      and exists (select from public.invoices_to_collect where invoice_id = invoice.id) then
      invoice.status := 'draft';
    end if;
    obstacle := public.mark_invoice_paid(invoice.id, at, payment.changes, payment.received_cents);
    if obstacle is not null then
      raise exception '%', case obstacle
        when 'race_condition' then 'reconcile_payment_in_progress' else 'reconcile_invoice_changed' end;
    end if;
    before := before || json_build_object('id', invoice.id, 'status', invoice.status);
  end loop;
  return array_to_json(before);
end $$;
