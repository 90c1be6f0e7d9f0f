-- Setups of a business's own card account that an owner has begun on the card processor's pages. The browser returns
-- without a session, but with the id, which works once. For the server alone.
create table account_setups (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  -- "linked" follows "linking": the account's holder lets us use it, and the owner who began can now take it over.
  via text not null check (via in ('hosted', 'linking', 'linked')),
  stripe_account_id text check ((stripe_account_id is not null) = (via = 'linked')),
  -- Begun in the web app, to which no deep link leads back.
  is_from_site boolean not null default false,
  created_at timestamptz not null default now()
);
create index on account_setups (user_id);

select private.protect('account_setups');
