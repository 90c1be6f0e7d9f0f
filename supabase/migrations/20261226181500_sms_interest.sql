-- Businesses that want to be told when we can text their clients for them
create table sms_interest (
  user_id uuid primary key references profiles on delete cascade deferrable,
  country text,
  created_at timestamptz not null default now()
);

alter table sms_interest enable row level security;
create policy "owner reads" on sms_interest for select using (user_id = any (array(select private.owner_of())));
create policy "owner asks" on sms_interest for insert
  with check (user_id = any (array(select private.owner_of())));
