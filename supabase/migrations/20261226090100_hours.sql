-- A member's shift of a day
create table time_entries (
  id uuid primary key default gen_random_uuid(),
  business_id uuid not null references profiles on delete cascade deferrable,
  user_id uuid not null,
  scheduled_date date not null,
  -- Phones can't read the times far out, such as "infinity".
  clock_in timestamptz check (clock_in between '2000-01-01' and '3000-01-01'),
  clock_out timestamptz check (clock_out between '2000-01-01' and '3000-01-01'),
  source text check (source in ('auto', 'crew', 'manual')),
  auto_clock_out boolean not null default false,
  unique (user_id, scheduled_date)
);
create index on time_entries (business_id, scheduled_date);

/** Also who was switched off: their hours stay. */
create function private.is_or_was_member(person uuid, business uuid) returns boolean
  language sql stable security definer set search_path = '' as $$
  select exists (select from public.business_members where user_id = person and business_id = business)
$$;

alter table time_entries enable row level security;
-- A person has one entry a day: one of another business would keep them from clocking in.
create policy "staff, for their members" on time_entries
  using (business_id = any (array(select private.staff_of())))
  with check (
    business_id = any (array(select private.staff_of())) and private.is_or_was_member(user_id, business_id)
  );
create policy "own are read" on time_entries for select using (
  user_id = (select auth.uid()) and business_id = any (array(select private.member_of()))
);
create policy "own are added" on time_entries for insert with check (
  user_id = (select auth.uid()) and business_id = any (array(select private.member_of()))
);

-- What members ask their owner to correct in their hours. Functions write it.
create table hours_requests (
  id uuid primary key default gen_random_uuid(),
  business_id uuid not null references profiles on delete cascade deferrable,
  worker_id uuid not null,
  target_id uuid,
  job_id uuid,
  decided_by uuid,
  decision_id uuid,
  worker_name text,
  target_kind text not null check (target_kind in ('shift', 'job_timer', 'visit')),
  label text,
  address text,
  reason text not null,
  status text not null default 'pending' check (
    status in ('pending', 'approved', 'rejected', 'withdrawn', 'conflict')
  ),
  decided_by_name text,
  decision_reason text,
  scheduled_date date not null,
  base json not null,
  start_at timestamptz not null,
  end_at timestamptz not null,
  submitted_at timestamptz not null default now(),
  decided_at timestamptz,
  break_minutes integer not null default 0,
  unique (id, business_id)
);
create index on hours_requests (business_id, status, submitted_at);
create index on hours_requests (worker_id);

alter table hours_requests enable row level security;
create policy "owner reads" on hours_requests for select
  using (business_id = any (array(select private.owner_of())));
create policy "own are read" on hours_requests for select using (
  worker_id = (select auth.uid()) and business_id = any (array(select private.member_of()))
);
