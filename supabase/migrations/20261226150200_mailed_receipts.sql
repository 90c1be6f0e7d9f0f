-- Receipts that businesses forward by e-mail

/**
 * The business with this receipt address, if it takes mail from the sender: a member, by the address with which they
 * sign in, or whom the owner has listed.
 */
create function receipt_business(p_country text, p_key text, p_sender text)
  returns table (id uuid, country text, is_team boolean)
  language sql stable security definer set search_path = '' as $$
  select business.id, business.country, member.is_known
  from public.profiles business
  cross join lateral (
    select exists (
      select from public.business_members m join auth.users u on u.id = m.user_id
      where m.business_id = business.id and m.is_active and lower(u.email) = p_sender
    ) as is_known
  ) member
  where business.routing_key = p_key
    and p_country = case lower(business.country) when 'uk' then 'gb' else lower(business.country) end
    and (member.is_known or p_sender in (
      select lower(trim(listed)) from json_array_elements_text(
        case json_typeof(business.expense_sender_emails) when 'array' then business.expense_sender_emails else '[]' end
      ) listed))
$$;

/** Holds a part of an e-mail for review, filed by the business's rule for the store. Sent again, it changes nothing. */
create function hold_receipt(p_expense json) returns void
  language sql set search_path = '' as $$
  insert into public.expenses (id, user_id, email_id, receipt_url, vendor, description, amount, gst_included, gst_code,
      gst_amount, date_incurred, category, category_source, source, needs_review)
    select part.id, part.user_id, part.email_id, part.receipt_url, part.vendor, part.description, part.amount,
      coalesce(tax.is_included, false),
      case when not tax.is_included then 'gst_free' when tax.is_included and part.gst_amount is not null then 'gst' end,
      case when tax.is_included then part.gst_amount end,
      -- A later day is that of the delivery, say.
      least(part.date_incurred, private.today_of(part.user_id)),
      rule.category, case when rule.category is not null then 'rule' end, 'email', true
    from json_populate_record(null::public.expenses, p_expense) part
    join public.profiles business on business.id = part.user_id
    cross join lateral (select case when business.is_gst_registered then part.gst_included end as is_included) tax
    left join public.expense_rules rule
      on rule.business_id = part.user_id and rule.vendor_key = private.vendor_key(part.vendor)
    on conflict (id) do nothing
$$;

/** A receipt that doesn't tell of tax has what is usual for its category, as in the app's form. */
create function private.tax_accepted_receipt() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  new.gst_included := coalesce(new.category, '') not in ('wages', 'interest', 'bank_fees', 'licences')
    and exists (select from public.profiles where id = new.user_id and is_gst_registered and country <> 'US');
  return new;
end $$;
create trigger expenses_tax_of_accepted before update on expenses for each row
  when (old.needs_review and not new.needs_review and new.gst_code is null and not new.gst_included)
  execute function private.tax_accepted_receipt();

revoke execute on function receipt_business, hold_receipt from public, anon, authenticated;
grant execute on function receipt_business, hold_receipt to service_role;
