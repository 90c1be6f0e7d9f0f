-- The accountants whom an owner lets read the business's books. They sign in on the website with their address.
create table accountant_links (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  accountant_email text not null,
  accountant_name text,
  invited_at timestamptz not null default now(),
  revoked_at timestamptz
);
create unique index on accountant_links (user_id, accountant_email) where revoked_at is null;

-- The app reads without a filter: no other policy may show a row.
alter table accountant_links enable row level security;
create policy "owner" on accountant_links using (user_id = any (array(select private.owner_of())));
