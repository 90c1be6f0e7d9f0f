-- The accountants whom an owner lets read the business's books. They sign in on the website with their
-- address.
create table accountant_links (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  accountant_email text not null,
  accountant_name text,
  invited_at timestamptz not null default now(),
  mailed_at timestamptz,
  revoked_at timestamptz
);
create unique index on accountant_links (user_id, accountant_email) where revoked_at is null;
create index on accountant_links (lower(trim(accountant_email))) where revoked_at is null;

-- The app reads this table without a filter, so no other policy may show a row.
select private.protect('accountant_links',
  added => '{id, user_id, accountant_email, accountant_name}',
  changed => '{revoked_at}');
create policy "owner" on accountant_links using (user_id = any (array(select private.owner_of())));

create function private.accountant_invited() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  perform private.call_function('send-site-mails');
  return null;
end $$;
create trigger accountant_links_invited after insert on accountant_links
  for each statement execute function private.accountant_invited();
