-- What members report from the app's forms. `user_id` is the member, or the business if the phone sent its
-- logs.
create table support_tickets (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  type text not null check (type in ('bug', 'feature', 'support', 'debug_log')),
  message text not null check (trim(message) <> '' and length(message) <= 20000),
  platform text check (length(platform) <= 200),
  app_version text check (length(app_version) <= 200),
  created_at timestamptz not null default now()
);
create index on support_tickets (user_id);

select private.protect('support_tickets', '{id, user_id, type, message, platform, app_version}');
create policy "members report" on support_tickets for insert with check (
  user_id = (select auth.uid()) or user_id = any (array(select private.member_of()))
);

create function private.limit_tickets() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if public.count_hit('support_ticket', auth.uid()::text, p_most => 100, p_minutes => 24 * 60) is null then
    raise exception 'rate_limit';
  end if;
  return new;
end $$;
create trigger support_tickets_limit before insert on support_tickets
  for each row when (auth.uid() is not null) execute function private.limit_tickets();

create table support_threads (
  id uuid primary key default gen_random_uuid(),
  business_id uuid not null references profiles on delete cascade deferrable,
  user_id uuid not null,
  -- "waiting" means that the member wrote last.
  status text not null default 'waiting' check (status in ('waiting', 'answered', 'sorted')),
  created_at timestamptz not null default now(),
  unique (user_id, business_id)
);
create index on support_threads (business_id);

create table support_messages (
  id uuid primary key default gen_random_uuid(),
  thread_id uuid not null references support_threads on delete cascade deferrable,
  sender text not null check (sender in ('user', 'system', 'team')),
  body text not null check (length(trim(body)) > 0),
  -- The phone's own id for the message, so that a message that comes twice is stored once
  client_msg_id text,
  ai_context json,
  client json,
  created_at timestamptz not null default now(),
  read_at timestamptz,
  check (sender <> 'user' or length(body) <= 4000),
  unique (thread_id, client_msg_id)
);
create index on support_messages (thread_id, created_at);

-- Without a policy, only the server reaches these tables.
select private.protect('support_threads');
select private.protect('support_messages');
