-- What members do with their own account.

/** The PIN with which the caller confirms clocking on and off: its SHA-256. */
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

/** Who is switched off loses the work to come, in the same step: else it could stay with somebody who can't sign in. */
create function private.take_work_to_come() returns trigger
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
  for each row when (old.is_active and not new.is_active) execute function private.take_work_to_come();

-- Why people delete their account. Who they were isn't kept.
create table deletion_answers (
  id uuid primary key default gen_random_uuid(),
  role text not null,
  reason text not null,
  details text,
  created_at timestamptz not null default now()
);
alter table deletion_answers enable row level security;

/**
 * Deletes the sign-in and profile of a crew or office member. Their hours and visits are the business's and stay,
 * under the name of the membership, which is switched off. Sent again, it succeeds. A business can't be deleted yet.
 */
create function delete_user_account(p_reason text, p_details text) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  person uuid := auth.uid();
begin
  perform private.require(person is not null
    and not exists (select from public.business_members where user_id = person and business_id = person));
  perform private.lock_series(business) from private.member_of() business order by business;
  delete from auth.users where id = person;
  if not found then
    return;
  end if;

  insert into public.deletion_answers (role, reason, details)
    values (coalesce(public.get_member_role(), 'none'), left(coalesce(p_reason, 'other'), 100), left(p_details, 2000));
  update public.business_members set is_active = false where user_id = person;
end $$;
