-- The accounts of a business's members: their sign-in, their PIN, and what becomes of the work of those who
-- leave

/**
 * The business whose owner signs in with this address. If Apple made up the owner's address, the owner
 * doesn't know it, so the business's own address counts too. That was never confirmed, so several businesses
 * can have the same. Only the server may call this, as it tells who has an account.
 */
create function businesses_of_login(p_email text) returns setof uuid
  language plpgsql stable security definer set search_path = '' as $$
begin
  return query select m.business_id from auth.users u
    join public.business_members m on m.business_id = u.id and m.user_id = u.id
    where u.email = lower(p_email) and not u.is_sso_user;
  if not found then
    return query select m.business_id from public.profiles business
      join public.business_members m on m.business_id = business.id and m.user_id = business.id
      join auth.users u on u.id = business.id
      where lower(trim(business.email)) = lower(p_email) and private.is_relay_address(u.email)
      order by u.created_at;
  end if;
end $$;
revoke execute on function businesses_of_login from public, anon, authenticated;
grant execute on function businesses_of_login to service_role;

/** Sets the PIN with which the caller confirms clocking on and off. `p_hash` comes from `hashPin`. */
create function set_own_clock_pin(p_hash text) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  membership uuid := (private.current_membership()).id;
begin
  perform private.require(membership is not null);
  if (p_hash ~ '^[0-9a-f]{64}$') is not true then
    raise exception 'clock_pin_invalid';
  end if;
  update public.business_members set clock_pin_hash = p_hash where id = membership;
end $$;

/** Unassigns the coming jobs of a member who is switched off, as they no longer see them. */
create function private.unassign_future_jobs() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.lock_series(new.business_id);
  update public.jobs
    set assigned_to = nullif(assigned_to, new.user_id), helper_id = nullif(helper_id, new.user_id)
    where user_id = new.business_id and new.user_id in (assigned_to, helper_id) and status = 'pending'
      and scheduled_date >= private.today_of(new.business_id);
  return null;
end $$;
create trigger business_members_switched_off after update of is_active on business_members
  for each row when (old.is_active and not new.is_active) execute function private.unassign_future_jobs();

/**
 * Signs a reactivated member out on all phones, and stops the notices there. The member may have been
 * deactivated because a phone was stolen, and that phone would be let in again.
 *
 * A member who also belongs to another business stays signed in there, and so here too.
 */
create function private.end_former_sessions() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.business_members
    where user_id = new.user_id and business_id <> new.business_id and is_active) then
    return null;
  end if;
  delete from auth.sessions where user_id = new.user_id;
  update public.profiles set push_token = null where id = new.user_id;
  return null;
end $$;
create trigger business_members_switched_on after update of is_active on business_members
  for each row when (not old.is_active and new.is_active) execute function private.end_former_sessions();
