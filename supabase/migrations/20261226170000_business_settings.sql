-- Settings with consequences, which only the owner may change

/**
 * Changes the business's country and returns it. Throws once the business has an invoice, an expense, a tax
 * setup or a card account: these belong to the old country.
 */
create function set_business_country(p_country text) returns text
  language plpgsql security definer set search_path = '' as $$
declare
  business public.profiles := private.require_owner();
begin
  if business.country = p_country then
    return p_country;
  end if;
  if (p_country in ('AU', 'US', 'NZ', 'GB', 'CA')) is not true then
    raise exception 'This country is not supported';
  end if;
  if business.stripe_account_id is not null or business.invoice_setup_complete
    or exists (select from public.invoices where user_id = business.id)
    or exists (select from public.expenses where user_id = business.id) then
    raise exception 'country_change_requires_support';
  end if;
  -- Rates that were set for the old country would be charged in the new one, where no screen may show them.
  update public.profiles
    set country = p_country, custom_tax_rate = null, secondary_tax_label = null, secondary_tax_rate = null
    where id = business.id;
  -- Set the card fee as for a new business in that country: see `complete_quick_onboarding`.
  if 'GB' in (p_country, business.country) then
    update public.profiles set default_pass_fees = case when p_country = 'GB' then false end where id = business.id;
    update public.clients set pass_fees = case when p_country = 'GB' then false end
      where user_id = business.id and pass_fees = (p_country = 'GB');
  end if;
  return p_country;
end $$;

/** The owner confirms how the business handles tax, before its first invoice or later in the settings. */
create function confirm_invoice_setup(p_registered boolean, p_tax_rate numeric, p_registration_id text)
  returns profiles
  language plpgsql security definer set search_path = '' as $$
declare
  registration text := nullif(trim(p_registration_id), '');
  business public.profiles;
begin
  select * into business from public.profiles where id = any (array(select private.owner_of()));
  perform private.require(found);
  if (business.country in ('AU', 'NZ', 'US', 'GB', 'CA')) is not true then
    raise exception 'invoice_setup_country_required';
  end if;
  if p_registered is null then
    raise exception 'invoice_setup_choice_required';
  end if;
  if p_registered and (p_tax_rate > 0 and p_tax_rate <= 30) is not true then
    raise exception 'invoice_setup_rate_invalid';
  end if;
  if p_registered and business.country in ('AU', 'GB') and registration is null or length(registration) > 40 then
    raise exception 'invoice_setup_id_invalid';
  end if;

  update public.profiles
    set is_gst_registered = p_registered, custom_tax_rate = case when p_registered then p_tax_rate end,
      business_abn = registration, invoice_setup_complete = true
    where id = business.id
    returning * into business;
  return business;
end $$;

/** The clients of the caller's business whose cards are charged automatically. */
create function card_swap_card_autopay_clients() returns setof uuid
  language plpgsql stable security definer set search_path = '' as $$
declare
  business public.profiles := private.require_owner();
begin
  return query
    select client_id from public.payment_authorities authority
    where merchant_id = business.id and public.autopay_state(authority) = 'on'
      -- `isBankDebit` in `_shared/fees/fees.ts` has the same list. Anything else counts as a card.
      and (brand in ('payto', 'au_becs_debit', 'us_bank_account', 'acss_debit', 'bacs_debit')) is not true;
end $$;

/**
 * Switches card payments off or on: Australian businesses can let clients pay from their bank only. While
 * card payments are off, saved cards are paused. Returns the clients of these cards, also when called again.
 * Cards that were paused for another reason stay paused.
 */
create function set_card_payments_disabled(p_disabled boolean) returns json
  language plpgsql security definer set search_path = '' as $$
declare
  business public.profiles := private.require_owner();
begin
  if p_disabled and business.country is distinct from 'AU' then
    raise exception 'Cards can only be swapped for bank debits in Australia';
  end if;
  -- PayTo must be active, as the owner and their clients are promised it.
  if p_disabled and 'payto' <> all (business.stripe_bank_debits) then
    raise exception 'bank_debits_not_active';
  end if;
  update public.profiles set card_payments_disabled = p_disabled where id = business.id;
  if p_disabled then
    update public.payment_authorities set is_paused = true, paused_by = 'card_swap'
      where merchant_id = business.id and client_id in (select public.card_swap_card_autopay_clients());
  else
    update public.payment_authorities set is_paused = false, paused_by = null
      where merchant_id = business.id and paused_by = 'card_swap';
  end if;
  perform private.call_function('check-card-payments') where p_disabled;
  return json_build_object('client_ids', array(
    select client_id from public.payment_authorities where merchant_id = business.id and paused_by = 'card_swap'));
end $$;

/**
 * While online payments are off, AutoPay charges nothing and no new pay page opens. Saved cards stay as they
 * are.
 */
create function set_online_payments_disabled(p_disabled boolean) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  business public.profiles := private.require_owner();
begin
  update public.profiles set online_payments_disabled = p_disabled where id = business.id;
  perform private.call_function('check-card-payments') where p_disabled;
end $$;
