-- Which region holds the account of an address. One region keeps this table for all regions: see
-- `region-resolver`.

create table sign_up_regions (
  -- A hash, as the record outlives the account and must name nobody
  email_hash text primary key,
  region text not null
);
-- Without a policy, only the server reaches this table.
select private.protect('sign_up_regions');

/**
 * Whether an account here has this address. Accounts whose address was never confirmed don't count, as their
 * owner may still start in another region.
 */
create function has_account(p_email text, p_by_any_provider boolean) returns boolean
  language sql stable security definer set search_path = '' as $$
  select exists (select from auth.users
    where email = p_email and not is_sso_user and email_confirmed_at is not null
      and (p_by_any_provider or coalesce(raw_app_meta_data ->> 'provider', 'email') = 'email'))
$$;
revoke execute on function has_account from public, anon, authenticated;
grant execute on function has_account to service_role;
