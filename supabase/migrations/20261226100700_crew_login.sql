/** The business whose owner signs in with this address. For the server alone: it tells who has an account. */
create function business_of_login(p_email text) returns uuid
  language sql stable security definer set search_path = '' as $$
  select m.business_id from auth.users u
  join public.business_members m on m.business_id = u.id and m.user_id = u.id
  where u.email = lower(p_email)
$$;
revoke execute on function business_of_login from public, anon, authenticated;
grant execute on function business_of_login to service_role;
